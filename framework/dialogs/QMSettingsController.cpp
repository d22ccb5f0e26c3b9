#include "framework/dialogs/QMSettingsController.h"

#include "framework/dialogs/QMEditPresetsController.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"
#include "platform/desktop/Mnemonics.h"
#include "platform/system/UserDefaults.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <algorithm>

using platform::UserDefaults;
using Answer = QMErrorPresenter::Answer;

static QString nameOf(const QVariant &preset) { return preset.toMap().value("name").toString(); }
static QVariantMap valueOf(const QVariant &preset) { return preset.toMap().value("value").toMap(); }

/// Rounds numbers to single precision, and treats true as 1. A value from a list and the same value typed may
/// differ by less, and a switch may be stored as a number.
static QVariant rounded(const QVariant &value) {
    if (value.typeId() == QMetaType::QVariantMap) {
        QVariantMap map = value.toMap();
        for (QVariant &entry : map)
            entry = rounded(entry);
        return map;
    }
    if (value.typeId() == QMetaType::QVariantList) {
        QVariantList list = value.toList();
        for (QVariant &entry : list)
            entry = rounded(entry);
        return list;
    }
    return platform::isNumber(value) ? value.toFloat() : value;
}

static bool isSame(const QVariant &a, const QVariant &b) {
    return platform::samePropertyList(rounded(a), rounded(b));
}

/// Returns the index of a preset, or -1 if it isn't in the list.
static qsizetype indexOf(const QVariantList &presets, const QVariant &preset) {
    const auto place =
        std::ranges::find_if(presets, [&](const QVariant &other) { return isSame(other, preset); });
    return place == presets.end() ? -1 : place - presets.begin();
}

QMSettingsController::QMSettingsController(QMSettingsOwner *owner, QPushButton *button) :
    QObject(button), _owner(owner), _button(button) {
    auto *menu = new QMenu(button);
    button->setMenu(menu);
    button->setAutoDefault(false); // the Enter key is for OK, also after a preset was chosen
    connect(menu, &QMenu::aboutToShow, this, [this, menu] {
        menu->clear();
        rebuildMenu(*menu);
        platform::addMnemonics(*menu);
    });
    followSettings();
}

QVariantList QMSettingsController::settings() const {
    const QVariantList stored = UserDefaults::standard().value(_owner->settingsName()).toList();
    return stored.isEmpty() ? factorySettings() : stored;
}

QVariantList QMSettingsController::factorySettings() const {
    const QVariantList presets = UserDefaults::standard().defaultValue(_owner->settingsName()).toList();
    return presets.isEmpty() ? _owner->factorySettings() : presets;
}

void QMSettingsController::setSettings(const QVariantList &presets) {
    UserDefaults::standard().setValue(_owner->settingsName(), presets.isEmpty() ? QVariant() : presets);
    if (indexOf(presets, _current) < 0)
        _current = presetWith(valueOf(_current)); // the preset may have another name now
    followSettings();
}

void QMSettingsController::readSettings() {
    QVariantMap value = _owner->settings();
    if (value.isEmpty()) {
        value = UserDefaults::standard().value(_owner->settingsName() + "-Current").toMap();
        if (value.isEmpty())
            value = valueOf(settings().value(0));
        if (value.isEmpty())
            value = _owner->defaultSettings();
        _owner->doSetSettings(value);
    }
    rememberCurrent(presetWith(value));
}

void QMSettingsController::saveSettings() const {
    UserDefaults::standard().setValue(_owner->settingsName() + "-Current", _owner->settings());
}

/// Returns the first preset with these settings, or one without a name.
QVariantMap QMSettingsController::presetWith(const QVariantMap &value) const {
    for (const QVariant &preset : settings())
        if (isSame(valueOf(preset), value))
            return preset.toMap();
    return {{"value", value}};
}

void QMSettingsController::setCurrent(const QVariantMap &preset) {
    const QString name = nameOf(_current);
    if (name.isEmpty() || isSame(_applied, _owner->settings()))
        return makeCurrent(preset);
    const QMErrorPresenter::Info question = {
        .message = tr("Do you wish to save the changes made to the preset '%1' ?").arg(name),
        .description = tr("If you don't save them, your changes to this preset will be lost."),
        .buttons = {tr("Yes"), tr("No"), tr("Cancel")}};
    QMErrorPresenter::showInfo(question, _button->window(), [self = QPointer(this), preset](Answer answer) {
        if (!self || answer == QMErrorPresenter::Third)
            return;
        if (answer == QMErrorPresenter::Second)
            return self->makeCurrent(preset);
        const bool isTheChangedOne = isSame(preset, self->_current);
        const QVariantMap changed = self->keepChanges();
        self->makeCurrent(isTheChangedOne ? changed : preset);
    });
}

QVariantMap QMSettingsController::keepChanges() {
    QVariantList presets = settings();
    const QVariantMap changed = {{"name", nameOf(_current)}, {"value", _owner->settings()}};
    const qsizetype index = indexOf(presets, _current);
    if (index < 0)
        presets << QVariant(changed);
    else
        presets[index] = changed;
    setSettings(presets);
    return changed;
}

void QMSettingsController::makeCurrent(const QVariantMap &preset) {
    if (!preset.isEmpty())
        _owner->doSetSettings(valueOf(preset));
    rememberCurrent(preset);
}

void QMSettingsController::rememberCurrent(const QVariantMap &preset) {
    _current = preset;
    _applied = _owner->settings();
    followSettings();
}

void QMSettingsController::noteCompleted() {
    if (_isUnchanged)
        _applied = _owner->settings();
}

void QMSettingsController::followSettings() {
    _isUnchanged = isSame(_applied, _owner->settings());
    const QString name = _isUnchanged ? nameOf(_current) : QString();
    const QString title = name.isEmpty() ? tr("Not a Preset") : platform::asTitle(name);
    _button->setText(_button->fontMetrics().elidedText(title, Qt::ElideRight, 300));
}

void QMSettingsController::rebuildMenu(QMenu &menu) {
    menu.addAction(tr("Not a Preset"))->setEnabled(false);
    for (const QVariant &preset : settings())
        if (const QString name = nameOf(preset); !name.isEmpty())
            menu.addAction(platform::asTitle(name), this, [this, preset] {
                if (_owner->commitEditing())
                    setCurrent(preset.toMap());
            });
    if (menu.actions().size() > 1)
        menu.addSeparator();
    menu.addAction(tr("Save Preset..."), this, &QMSettingsController::addSetting)->setObjectName(SaveEntry);
    menu.addAction(tr("Edit Presets..."), this, &QMSettingsController::editSettings);
    if (!factorySettings().isEmpty())
        menu.addAction(tr("Revert to Defaults..."), this, &QMSettingsController::revertToDefaults);
    _owner->addToMenu(menu, *this);
}

void QMSettingsController::addSetting() {
    if (!_owner->commitEditing())
        return;
    auto *popover = new QFrame(_button, Qt::Popup);
    popover->setAttribute(Qt::WA_DeleteOnClose);
    popover->setFrameStyle(int(QFrame::StyledPanel) | QFrame::Raised);
    auto *name = new QLineEdit(tr("Untitled"));
    name->setAccessibleName(tr("Name of the preset"));
    name->setMinimumWidth(200);
    name->selectAll();
    auto *save = new QPushButton(tr("Save"));
    auto *layout = new QHBoxLayout(popover);
    layout->addWidget(name);
    layout->addWidget(save);
    const auto close = [this, name, popover] {
        if (!name->text().isEmpty())
            addPreset(name->text());
        popover->close();
    };
    connect(name, &QLineEdit::returnPressed, this, close);
    connect(save, &QPushButton::clicked, this, close);
    popover->move(_button->mapToGlobal(_button->rect().bottomLeft()));
    popover->show();
    name->setFocus();
}

void QMSettingsController::addPreset(const QString &name) {
    const QVariantMap preset = {{"name", name}, {"value", _owner->settings()}};
    setSettings(settings() << QVariant(preset));
    rememberCurrent(preset);
}

void QMSettingsController::editSettings() {
    if (!_owner->commitEditing())
        return;
    QMEditPresetsController *editor = makeEditor();
    editor->setSettings(settings());
    editor->select(nameOf(_current));
    editor->runModalWithParent(_button->window(), [this, editor](QMGenericModalController::Answer answer) {
        if (answer == QMGenericModalController::OK)
            takeEdited(editor->settings());
    });
}

/// Applies the presets from the editor. If their settings were changed, too, the owner gets the new ones of
/// the current preset.
void QMSettingsController::takeEdited(const QVariantList &presets) {
    const QVariantMap before = _current;
    setSettings(presets);
    for (const QVariant &preset : presets)
        if (!nameOf(before).isEmpty() && nameOf(preset) == nameOf(before) &&
            !isSame(valueOf(preset), valueOf(before)))
            return makeCurrent(preset.toMap());
}

QMEditPresetsController *QMSettingsController::makeEditor() const { return new QMEditPresetsController; }

void QMSettingsController::revertToDefaults() {
    const QMErrorPresenter::Info question = {
        .message = tr("Reverting to defaults"),
        .description = tr("By reverting to the default settings you will lose all user-defined settings. Do "
                          "you wish to proceed nevertheless?"),
        .buttons = {tr("No"), tr("Yes")},
        .escape = QMErrorPresenter::First};
    QMErrorPresenter::showInfo(question, _button->window(), [self = QPointer(this)](Answer answer) {
        if (self && answer == QMErrorPresenter::Second)
            self->setSettings({});
    });
}

#include "moc_QMSettingsController.cpp"
