#include "app/units/QMEffectsArrayController.h"

#include "app/document/QMSoundDocument.h"
#include "app/units/OpenUnit.h"
#include "app/units/QMAUController.h"
#include "app/units/QMAUWrapper.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMUndoManager.h"
#include "platform/desktop/Commands.h"

#include <QCheckBox>
#include <QShortcut>
#include <algorithm>

using Effect = std::shared_ptr<QMEffectUnit>;
using platform::Notifications;

/// The time in milliseconds after which another change in a window is an undo step of its own.
static constexpr int Pause = 1000;

QMEffectsArrayController::QMEffectsArrayController(const std::shared_ptr<QMTrack> &track,
                                                   QMSoundDocument &document, QObject *parent) :
    EffectRows(true, parent), _track(track), _document(document) {
    Notifications::observe(this, QMTrack::EffectsChanged, track, &QMEffectsArrayController::rackChanged);
    setEffects(track->effects());
}

QMEffectsArrayController::~QMEffectsArrayController() {
    for (const Editor &editor : _editors)
        delete editor.window;
}

void QMEffectsArrayController::setRack(QMSoundDocument &document, const std::shared_ptr<QMTrack> &track,
                                       const Effects &effects, const QString &undoName) {
    document.undoManager()->add([&document, track, before = track->effects(), undoName] {
        setRack(document, track, before, undoName);
    });
    document.undoManager()->setName(undoName);
    track->setEffects(effects);
}

void QMEffectsArrayController::change(const Effects &effects, const QString &undoName) {
    setRack(_document, _track, effects, undoName);
}

static void setBypass(QMSoundDocument &document, const std::shared_ptr<QMTrack> &track, const Effect &effect,
                      bool bypass) {
    document.undoManager()->add([&document, track, effect, before = effect->bypass()] {
        setBypass(document, track, effect, before);
    });
    document.undoManager()->setName(bypass ? QMEffectsArrayController::tr("Switch Effect Off")
                                           : QMEffectsArrayController::tr("Switch Effect On"));
    effect->setBypass(bypass);
    Notifications::post(QMTrack::EffectsChanged, track);
}

void QMEffectsArrayController::setBypass(const Effect &effect, bool bypass) {
    ::setBypass(_document, _track, effect, bypass);
}

void QMEffectsArrayController::rackChanged(const platform::Notice &) {
    setEffects(_track->effects());
    std::erase_if(_editors, [this](const Editor &editor) {
        const bool isThere = std::ranges::find(effects(), editor.effect) != effects().end();
        if (editor.window && !isThere)
            editor.window->cancel();
        return !editor.window || !isThere;
    });
    for (Editor &editor : _editors)
        if (const QVariantMap settings = editor.effect->settings(); settings != editor.settings) {
            editor.settings = settings; // changed by undo
            editor.window->doSetSettings(settings);
        }
}

static void takeBack(QMSoundDocument &document, const std::shared_ptr<QMTrack> &track,
                     const std::shared_ptr<QMAUWrapper> &effect, const QVariantMap &settings) {
    document.undoManager()->add(
        [&document, track, effect, now = effect->settings()] { takeBack(document, track, effect, now); });
    effect->setSettings(settings);
    effect->addRevision(); // the latency may have changed
    Notifications::post(QMTrack::EffectsChanged, track);
}

static QVariant valuesIn(const QVariantMap &settings) { return settings["params"].toMap()["values"]; }

/// Called when a unit has new settings. Turning a knob in its own view causes many calls, which are combined
/// to one undo step. Data besides the values may change without the user, and isn't undoable.
void QMEffectsArrayController::settingsChanged(const std::shared_ptr<QMAUWrapper> &effect) {
    const auto editor = std::ranges::find(_editors, Effect(effect), &Editor::effect);
    if (editor == _editors.end())
        return;
    const QVariantMap before = std::exchange(editor->settings, effect->settings());
    QMUndoManager &undo = *_document.undoManager();
    const bool goesOn = editor->sinceChange.isValid() && editor->sinceChange.elapsed() < Pause &&
                        undo.state() == editor->step;
    const bool hasOtherValues = valuesIn(before) != valuesIn(editor->settings);
    if (hasOtherValues && !goesOn) {
        undo.add([&document = _document, track = _track, effect, before] {
            takeBack(document, track, effect, before);
        });
        undo.setName(tr("Change Effect"));
        editor->step = undo.state();
    } else if (!hasOtherValues || !_document.isEdited()) { // the document may have been saved since the step
        _document.noteChange();
    }
    if (hasOtherValues)
        editor->sinceChange.start();
    Notifications::post(QMTrack::EffectsChanged, _track);
}

// Windows of effects

static void tell(QStringList names, const QString &one, const QString &several, QWidget *window) {
    if (!names.isEmpty())
        QMErrorPresenter::showMessage((names.size() == 1 ? one : several).arg(names.join(", ")),
                                      QMEffectsArrayController::tr("It may have been removed."), window);
}

void QMEffectsArrayController::editEffects(const QList<int> &rows, QWidget *window) {
    QStringList missing;
    for (const int row : rows)
        if (const Effect &effect = effects()[size_t(row)]; effect->isInstalled())
            edit(effect, window);
        else
            missing += effect->name();
    tell(missing, tr("The effect %1 is not installed"), tr("The effects %1 are not installed"), window);
}

void QMEffectsArrayController::edit(const Effect &effect, QWidget *window) {
    std::erase_if(_editors, [](const Editor &editor) { return !editor.window; });
    if (const auto open = std::ranges::find(_editors, effect, &Editor::effect); open != _editors.end()) {
        open->window->raise();
        return open->window->activateWindow();
    }
    const auto unit = std::dynamic_pointer_cast<QMAUWrapper>(effect);
    if (!unit)
        return;
    auto *editor = new QMAUController(unit, QMAUController::Window);
    _editors.push_back({editor, effect, effect->settings()});

    auto *bypass = new QCheckBox(tr("&Bypass"));
    const auto showBypass = [bypass, effect] { bypass->setChecked(effect->bypass()); };
    showBypass();
    connect(this, &EffectRows::dataChanged, bypass, showBypass);
    connect(bypass, &QCheckBox::clicked, this, [this, effect](bool on) { setBypass(effect, on); });
    editor->addBelow(bypass);
    connect(new QShortcut(Qt::Key_Space, editor), &QShortcut::activated, &_document,
            [this] { platform::perform({.command = "togglePause:"}, &_document); });

    connect(&editor->unit(), &OpenUnit::opened, this, [this, effect] {
        for (Editor &editor : _editors)
            if (editor.effect == effect)
                editor.settings = effect->settings(); // the unit has added missing settings
    });
    editor->showBeside(window, [this, unit] { settingsChanged(unit); });
}

#include "moc_QMEffectsArrayController.cpp"
