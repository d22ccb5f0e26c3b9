#include "tests/driver/Dialogs.h"

#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/PropertyList.h"
#include "platform/desktop/Settings.h"
#include "tests/driver/Lines.h"
#include "tests/driver/Units.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>

using platform::Settings;

static constexpr int Turn = 10;      ///< milliseconds between two checks for dialogs
static constexpr int Patience = 100; ///< number of checks after which an answered dialog should have closed

/// Uses a timer, because the editor may wait for a dialog in an event loop of its own.
Dialogs::Dialogs() {
    _timer.callOnTimeout([this] { answerNext() || giveUp(); });
    _timer.start(Turn);
}

/// Removes a key from a dictionary, and returns its text or list of texts.
static QStringList taken(QVariantMap &from, const QString &key) { return from.take(key).toStringList(); }

void Dialogs::give(const QVariant &given) {
    forget();
    _isGiven = given.isValid();
    if (!_isGiven)
        return;
    for (const QVariant &one :
         given.typeId() == QMetaType::QVariantList ? given.toList() : QVariantList{given}) {
        if (one.typeId() != QMetaType::QVariantMap)
            throw Refusal{"A dialog takes {\"KEY\": VALUE}"};
        QVariantMap settings = one.toMap();
        _files += taken(settings, "file");
        _buttons += taken(settings, "answer");
        if (!settings.isEmpty() || one.toMap().isEmpty())
            _forms += settings;
    }
}

void Dialogs::forget() {
    _isGiven = false;
    _forms.clear();
    _files.clear();
    _buttons.clear();
    _shown.clear();
    _error.clear();
}

QString Dialogs::outcome() {
    if (!_files.isEmpty())
        fail("No dialog asked for a file");
    if (!_buttons.isEmpty())
        fail("No alert had a button " + _buttons[0]);
    if (!_forms.isEmpty())
        fail("No form opened for " + jsonText(_forms[0]));
    const QString error = _error, shown = _shown;
    forget();
    if (!error.isEmpty())
        throw Refusal{error};
    return shown;
}

/// Keeps the first error, and cancels all dialogs that open afterwards.
void Dialogs::fail(const QString &why) {
    const QString error = _error.isEmpty() ? why : _error;
    forget();
    _error = error;
}

/// Returns the dialog to be answered first. Progress windows close by themselves.
static QDialog *frontDialog() {
    if (auto *modal = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
        return qobject_cast<QMConcreteTaskController *>(modal) ? nullptr : modal;
    for (QWidget *window : QApplication::topLevelWidgets())
        if (auto *form = qobject_cast<QMGenericModalController *>(window); form && form->isVisible())
            return form;
    return nullptr;
}

bool Dialogs::answerNext() {
    _answered.removeIf([](const auto &dialog) { return !dialog || !dialog->isVisible(); });
    QDialog *dialog = frontDialog();
    if (!dialog || _answered.contains(dialog))
        return false;
    _idle = 0;
    _answered.push_back(dialog);
    answer(*dialog);
    return true;
}

/// Ends a dialog in an event of its own: the dialog may wait for another one in turn, and an exception
/// becomes an alert.
static void later(QDialog &dialog, void (QDialog::*end)()) {
    QMetaObject::invokeMethod(&dialog, [&dialog, end] { (dialog.*end)(); }, Qt::QueuedConnection);
}

static QString nameOf(const QDialog &dialog) {
    const auto *form = qobject_cast<const QMGenericModalController *>(&dialog);
    return form ? form->formName() : dialog.metaObject()->className();
}

/// Returns the settings that a form shows. For the user defaults, these are only the values for which it has
/// controls.
static QVariantMap settingsOf(const QMGenericModalController &form) {
    const Settings *shown = form.shownSettings();
    if (!shown)
        return {};
    const auto *dictionary = dynamic_cast<const platform::DictionarySettings *>(shown);
    QVariantMap settings = dictionary ? dictionary->values() : QVariantMap();
    for (const QWidget *control : form.findChildren<QWidget *>())
        if (const QString key = control->property("settingsKey").toString(); !key.isEmpty())
            settings[key] = shown->value(key);
    return settings;
}

static QVariantMap settingsOf(const QDialog &dialog) {
    if (const auto *form = qobject_cast<const QMGenericModalController *>(&dialog))
        return settingsOf(*form);
    if (const auto *files = qobject_cast<const QFileDialog *>(&dialog))
        return {{"file", files->selectedFiles().value(0)}};
    return {};
}

void Dialogs::answer(QDialog &dialog) {
    if (auto *alert = qobject_cast<QMessageBox *>(&dialog))
        return answerAlert(*alert);
    try {
        if (!_isGiven && _shown.isEmpty())
            _shown = "form " + nameOf(dialog) + ' ' + jsonText(settingsOf(dialog));
        if (_isGiven)
            fill(dialog);
        later(dialog, _isGiven ? &QDialog::accept : &QDialog::reject);
    } catch (const Refusal &refusal) {
        fail(refusal.text);
        later(dialog, &QDialog::reject);
    }
}

static QAbstractButton *defaultButton(const QMessageBox &alert) {
    for (const auto role : {QMessageBox::AcceptRole, QMessageBox::YesRole, QMessageBox::RejectRole})
        for (QAbstractButton *button : alert.buttons())
            if (alert.buttonRole(button) == role)
                return button;
    return alert.buttons().value(0);
}

void Dialogs::answerAlert(QMessageBox &alert) {
    _alert = (alert.text() + ' ' + alert.informativeText()).simplified();
    QAbstractButton *answer = defaultButton(alert);
    for (QAbstractButton *button : alert.buttons())
        if (!_buttons.isEmpty() && button->text().remove('&') == _buttons[0])
            answer = button;
    if (!_buttons.isEmpty() && answer->text().remove('&') == _buttons[0])
        _buttons.removeFirst();
    QMetaObject::invokeMethod(answer, &QAbstractButton::click, Qt::QueuedConnection);
}

void Dialogs::fill(QDialog &dialog) {
    _alert.clear(); // afterwards, an alert tells why the values aren't accepted
    if (auto *files = qobject_cast<QFileDialog *>(&dialog))
        chooseFiles(*files);
    else if (auto *form = qobject_cast<QMGenericModalController *>(&dialog))
        fillForm(*form);
    else
        throw Refusal{nameOf(dialog) + " can only be cancelled"};
}

/// Converts a value to the type of the present one, because settings tell 1 from 1.0, from true and from "1".
static QVariant inTypeOf(const QVariant &before, const QString &key, const QVariant &value) {
    if (value.isNull())
        return {};
    if (!before.isValid())
        return value;
    QVariant converted = value;
    const bool isKept = converted.convert(before.metaType()) &&
                        (!platform::isNumber(value) || converted.toFloat() == value.toFloat());
    if (!isKept)
        throw Refusal{key + " can't be " + jsonText(value) + ": it is " + jsonText(before)};
    return converted;
}

/// Sets values twice, because one setting may change another that was set before it.
static void set(Settings &settings, const QVariantMap &wanted) {
    for (const int turn : {1, 2})
        for (auto setting = wanted.begin(); setting != wanted.end(); ++setting)
            if (turn == 1 || settings.value(setting.key()) != *setting)
                settings.setValue(setting.key(), *setting);
    for (auto setting = wanted.begin(); setting != wanted.end(); ++setting)
        if (const QVariant now = settings.value(setting.key()); now != *setting)
            throw Refusal{setting.key() + " can't be " + jsonText(*setting) + ": it becomes " +
                          jsonText(now)};
}

void Dialogs::fillForm(QMGenericModalController &form) {
    QVariantMap wanted = _forms.isEmpty() ? QVariantMap() : _forms.takeFirst().toMap();
    if (fillRack(form, wanted))
        return;
    const QVariantMap shown = settingsOf(form);
    for (auto setting = wanted.begin(); setting != wanted.end(); ++setting) {
        if (!shown.contains(setting.key()))
            throw Refusal{form.formName() + " has no " + setting.key() + ", but " + jsonText(shown)};
        *setting = inTypeOf(shown[setting.key()], setting.key(), *setting);
    }
    if (!wanted.isEmpty())
        set(*form.shownSettings(), wanted);
}

/// Chooses the format by the ending of the file, if the dialog offers several.
static void chooseFormat(const QFileDialog &dialog, const QString &path) {
    const auto format =
        QMSoundFormatManager::sharedInstance().formatForExtension(QFileInfo(path).suffix().toLower());
    auto *formats = dialog.findChild<QComboBox *>("formatsButton");
    const int index = formats && format ? formats->findData(format->formatName()) : -1;
    if (index < 0)
        return;
    formats->setCurrentIndex(index);
    Q_EMIT formats->activated(index);
}

void Dialogs::chooseFiles(QFileDialog &dialog) {
    if (_files.isEmpty())
        throw Refusal{"A \"file\" is missing"};
    QStringList paths;
    for (const QString &file : std::exchange(_files, {}))
        paths += QFileInfo(file).absoluteFilePath();
    chooseFormat(dialog, paths[0]);
    dialog.findChild<QLineEdit *>("fileNameEdit")
        ->setText(paths.size() == 1 ? paths[0] : '"' + paths.join("\" \"") + '"');
}

static QString whyOpen(const QDialog &dialog) {
    const QWidget *field = dialog.focusWidget();
    const QString key = field ? field->property("settingsKey").toString() : QString();
    return nameOf(dialog) + " stays open" + (key.isEmpty() ? QString() : ", at " + key);
}

bool Dialogs::giveUp() {
    QDialog *dialog = frontDialog();
    if (!dialog || ++_idle < Patience)
        return dialog;
    _idle = 0;
    fail(_alert.isEmpty() ? whyOpen(*dialog) : _alert);
    if (_givenUp == dialog)
        dialog->hide();
    else
        later(*dialog, &QDialog::reject);
    _givenUp = dialog;
    return true;
}
