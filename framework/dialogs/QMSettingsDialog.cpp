#include "framework/dialogs/QMSettingsDialog.h"

#include <QBoxLayout>
#include <QFormLayout>
#include <QPushButton>
#include <QScopedValueRollback>

using platform::DictionarySettings;

QMSettingsDialog::QMSettingsDialog(const QString &form, const QString &settingsName,
                                   const QVariantMap &defaultSettings,
                                   std::unique_ptr<DictionarySettings> settings) :
    QMGenericModalController(form),
    _settingsName(settingsName),
    _defaultSettings(defaultSettings),
    _settings(std::move(settings)) {
    bindTo(_settings.get());
    connect(_settings.get(), &DictionarySettings::changed, this, &QMSettingsDialog::callUpdate);
    if (!settingsName.isEmpty())
        addPresets();
}

/// Sets the Tab order to the visible order: the button comes first, and controls below the form follow the
/// last field.
void QMSettingsDialog::putBeforeFields(QPushButton &button) {
    QList<QWidget *> order = {&button};
    for (QWidget *each = form()->nextInFocusChain(); each != form(); each = each->nextInFocusChain())
        if (form()->isAncestorOf(each) && each->focusPolicy() & Qt::TabFocus && !each->focusProxy() &&
            each != &button)
            order += each;
    for (qsizetype i = 1; i < order.size(); i++)
        setTabOrder(order[i - 1], order[i]);
}

/// Adds the button to the first row of the form, if the form has rows.
void QMSettingsDialog::addPresets() {
    auto *button = new QPushButton;
    auto *rows = qobject_cast<QFormLayout *>(form()->layout());
    if (!rows)
        static_cast<QBoxLayout *>(layout())->insertLayout(0, rows = new QFormLayout);
    rows->insertRow(0, tr("&Preset:"), button);
    putBeforeFields(*button);
    _presets = new QMSettingsController(this, button);
    connect(_settings.get(), &DictionarySettings::changed, _presets, &QMSettingsController::followSettings);
}

/// Old settings may lack values that were added later: these get their defaults.
void QMSettingsDialog::doSetSettings(const QVariantMap &settings) {
    QVariantMap complete = _defaultSettings;
    complete.insert(settings);
    _settings->setValues(complete);
}

void QMSettingsDialog::prepare() {
    QMGenericModalController::prepare();
    if (_presets)
        _presets->readSettings();
    else if (settings().isEmpty())
        doSetSettings(_defaultSettings);
    callUpdate();
}

void QMSettingsDialog::callUpdate() {
    if (_updating)
        return;
    const QScopedValueRollback updating(_updating, true);
    updateSettings();
}

void QMSettingsDialog::settingsChanged() {
    if (_presets)
        _presets->followSettings();
}

void QMSettingsDialog::settingsCompleted() {
    if (_presets)
        _presets->noteCompleted();
}

void QMSettingsDialog::rememberSettings() const {
    if (_presets)
        _presets->saveSettings();
}

void QMSettingsDialog::done(int answer) {
    if (answer == OK)
        rememberSettings();
    QMGenericModalController::done(answer);
}

#include "moc_QMSettingsDialog.cpp"
