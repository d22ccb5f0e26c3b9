#include "app/units/QMAUController.h"

#include "app/units/OpenUnit.h"
#include "app/units/PresetFiles.h"
#include "app/units/QMAUContainer.h"
#include "app/units/QMAUWrapper.h"
#include "app/units/UnitValues.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"

#include <QBoxLayout>
#include <QMenu>
#include <QRegularExpression>
#include <QScreen>

/// The middle of the window's upper edge, below the frame.
static constexpr const char *LastPlace = "QMAUControllerPos";

QMAUController::QMAUController(const std::shared_ptr<QMAUWrapper> &unit, Kind kind) :
    QMAUController(unit, kind, std::make_unique<UnitValues>(unit)) {}

QMAUController::QMAUController(const std::shared_ptr<QMAUWrapper> &unit, Kind kind,
                               std::unique_ptr<UnitValues> values) :
    EffectsController(kind == Sheet ? "AudioUnitWindow" : "AudioUnitSettings",
                      unit->holder().prefsIdentifier(), {}, std::move(values)),
    _unit(unit),
    _kind(kind),
    _values(static_cast<UnitValues &>(*shownSettings())),
    _view(new QMAUContainer(_values)),
    _wasSet(kind == Window) {
    setWindowTitle(unit->name());
    static_cast<QBoxLayout *>(layout())->insertWidget(1, _view, 1);
    connect(&_values.unit(), &OpenUnit::opened, _view, &QMAUContainer::load);
    connect(&_values.unit(), &OpenUnit::failed, this, &QMAUController::unitFailed);
    connect(&_values.unit(), &OpenUnit::settingsChanged, this, [this] { _wasSet = true; });
    followUnit(_values.unit());
    connect(_view, &QMAUContainer::resized, this, [this] {
        if (_opening)
            appear();
        else
            fitContent();
    });
}

QMAUController::~QMAUController() {
    if (_opening)
        _opening->stopTask();
}

void QMAUController::addBelow(QWidget *widget) { footer()->addWidget(widget); }

// Appearing and going

void QMAUController::showBeside(QWidget *window, const std::function<void()> &changed) {
    setParent(window, Qt::Dialog);
    connect(&_values.unit(), &OpenUnit::settingsChanged, this, changed);
    runNonmodal();
}

void QMAUController::appear() {
    if (!_view->isReady())
        return waitForView();
    if (_opening)
        std::exchange(_opening, nullptr)->stopTask();
    fitContent();
    moveToLastPlace();
    form()->setFocusProxy(_view->widget()->focusProxy()); // a plain view has its first parameter as proxy
    EffectsController::appear();
}

void QMAUController::waitForView() {
    _opening = QMTaskController::taskWithName(tr("Open %1").arg(_unit->name()));
    _opening->setCanCancel(false); // opening has a time limit anyway
    _opening->showIn(parentWidget());
}

/// Keeps the user's settings for the next time after the unit has failed. If the same settings fail again,
/// they are forgotten, because they may be the reason.
void QMAUController::unitFailed() {
    auto &defaults = platform::UserDefaults::standard();
    const QString last = settingsName() + "-Current";
    if (_kind == Sheet && _wasSet)
        defaults.setValue(last, platform::samePropertyList(defaults.value(last), settings()) ? QVariant()
                                                                                             : settings());
    cancel();
}

void QMAUController::moveToLastPlace() {
    static const QRegularExpression pair("(-?[\\d.]+)[^\\d-]+(-?[\\d.]+)");
    const auto place = pair.match(platform::UserDefaults::standard().string(LastPlace));
    const QPoint top(place.captured(1).toInt(), place.captured(2).toInt());
    if (_kind == Sheet && place.hasMatch() && screen()->availableGeometry().contains(top))
        setGeometry(top.x() - width() / 2, top.y(), width(), height());
}

void QMAUController::done(int answer) {
    _view->finish();
    if (_kind == Sheet && isVisible())
        platform::UserDefaults::standard().setValue(
            LastPlace, QString("{%1, %2}").arg(geometry().x() + width() / 2).arg(geometry().y()));
    EffectsController::done(answer);
}

// The unit

OpenUnit &QMAUController::unit() const { return _values.unit(); }

Effects QMAUController::effects() const { return {_unit}; }

QVariantMap QMAUController::settings() const { return _wasSet ? _unit->settings() : QVariantMap(); }

void QMAUController::doSetSettings(const QVariantMap &settings) {
    _wasSet = true;
    if (!settings.isEmpty())
        _values.unit().setSettings(settings);
}

QVariantList QMAUController::factorySettings() const { return _values.unit().factorySettings(); }

void QMAUController::addToMenu(QMenu &menu, QMSettingsController &presets) {
    menu.addSeparator();
    menu.addAction(tr("Import Presets..."), this, [&] { importPresets(this, presets, *_unit); });
    menu.addAction(tr("Export Preset..."), this, [this] { exportPreset(this, *_unit); });
}

#include "moc_QMAUController.cpp"
