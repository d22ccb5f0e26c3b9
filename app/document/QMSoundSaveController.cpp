#include "app/document/QMSoundSaveController.h"

#include "app/document/Changes.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Forms.h"
#include "platform/system/UserDefaults.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <algorithm>

QMSoundSaveController::QMSoundSaveController(const SoundContents &contents, QWidget *window) :
    QFileDialog(window),
    _formats(QMSoundFormatManager::sharedInstance().allWritableFormats()),
    _contents(contents) {
    setOption(DontUseNativeDialog); // the native dialog has no room for the accessory
    setAcceptMode(AcceptSave);
    _name = findChild<QLineEdit *>("fileNameEdit");
    connect(_name, &QLineEdit::textEdited, this, &QMSoundSaveController::dropOldExtension);
    addAccessory();
    setFormat(contents.origin);
    connect(_name, &QLineEdit::textChanged, this, &QMSoundSaveController::updateWarnings);
}

/// Adds the controls for the format, which replace the dialog's own list of file types.
void QMSoundSaveController::addAccessory() {
    auto *accessory = new QWidget(this);
    platform::loadForm("SaveSound", accessory);
    accessory->layout()->setContentsMargins({});
    auto *types = findChild<QComboBox *>("fileTypeCombo");
    delete layout()->replaceWidget(types, accessory);
    types->hide();

    _formatsButton = accessory->findChild<QComboBox *>("formatsButton");
    for (const Format &format : _formats)
        _formatsButton->addItem(format->localizedFormatName(), format->formatName());
    _formatsButton->insertSeparator(1);
    connect(_formatsButton, &QComboBox::activated, this, [this] {
        const QString name = _formatsButton->currentData().toString();
        setFormat(*std::ranges::find(_formats, name, &QMSoundFormat::formatName));
    });
    setLabelText(FileType, tr("Fo&rmat:"));
    findChild<QLabel *>("fileTypeLabel")->setBuddy(_formatsButton);

    auto *settings = accessory->findChild<QAbstractButton *>("settingsButton");
    connect(settings, &QAbstractButton::clicked, this, [this] { this->settings(); });
    _settingsButton = settings;

    auto *warning = accessory->findChild<QAbstractButton *>("warningButton");
    warning->setIcon(style()->standardIcon(QStyle::SP_MessageBoxWarning));
    QSizePolicy policy = warning->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    warning->setSizePolicy(policy);
    connect(warning, &QAbstractButton::clicked, this, [this] { showWarning(); });
    _warningButton = warning;
}

void QMSoundSaveController::setFormat(const Format &format) {
    _format = std::ranges::find(_formats, format) == _formats.end() ? _formats.front() : format;
    _formatsButton->setCurrentIndex(_formatsButton->findData(_format->formatName()));
    _settingsButton->setEnabled(_format->properties().hasSettings);
    const QString name = _name->text();
    // Qt takes everything behind a dot for an extension.
    setNameFilter("*." + _format->validExtensions().join(" *."));
    setName(name);
    updateWarnings();
}

/// Returns whether a file of the chosen format may have that extension.
bool QMSoundSaveController::hasExtension(const QString &extension) const {
    const bool isOwn = extension == _ownExtension && _format == _contents.origin;
    return isOwn ? _format->keepsExtension(extension)
                 : _format->validExtensions().contains(extension.toLower());
}

QString QMSoundSaveController::fileName(const QString &name) const {
    if (name.isEmpty() || hasExtension(QFileInfo(name).suffix()))
        return name;
    return QMSoundFormatManager::sharedInstance().withoutExtension(name) + '.' + _format->defaultExtension();
}

void QMSoundSaveController::setName(const QString &name) {
    _name->setText(fileName(name));
    selectName();
}

/// Selects the name without its folder and its extension, so that typing replaces only the name.
void QMSoundSaveController::selectName() {
    const QFileInfo file(_name->text());
    _name->setSelection(int(_name->text().size() - file.fileName().size()),
                        int(file.completeBaseName().size()));
}

/// Removes the old extension behind the cursor if the user has typed one.
void QMSoundSaveController::dropOldExtension(const QString &text) {
    const QString typed = text.left(_name->cursorPosition());
    if (formatOf(typed) && text == typed + '.' + QFileInfo(text).suffix())
        _name->setText(typed);
}

/// Returns the format with this extension, preferably the chosen one, or null if no format has it.
QMSoundSaveController::Format QMSoundSaveController::formatOf(const QString &name) const {
    const QString extension = QFileInfo(name).suffix();
    if (hasExtension(extension))
        return _format;
    const auto found = std::ranges::find_if(_formats, [&](const Format &format) {
        return format->validExtensions().contains(extension.toLower());
    });
    return found == _formats.end() ? nullptr : *found;
}

void QMSoundSaveController::showEvent(QShowEvent *event) {
    QFileDialog::showEvent(event);
    selectName();
}

QVariantMap QMSoundSaveController::changes() const {
    const auto changes = _changes.find(_format);
    return changes == _changes.end() ? QVariantMap() : changes->second;
}

QVariantMap QMSoundSaveController::metadata() const {
    return withChanges(_format->metadataFrom(_contents.origin, _contents.metadata), changes());
}

void QMSoundSaveController::updateWarnings() {
    const SaveChoice choice = {_format, changes()};
    SoundContents contents = _contents;
    if (_isCopied(choice))
        contents.tracks.clear();
    _warnings = _contents.tracks.empty() ? QStringList()
                                         : lossesOf(contents, choice, directory().filePath(_name->text()));
    _warningButton->setVisible(!_warnings.isEmpty());
}

void QMSoundSaveController::settings() {
    const QMSoundQuality quality = _contents.tracks.empty() ? QMSoundQuality::defaultQuality()
                                                            : _contents.tracks.front()->sound()->quality();
    QVariantMap chosen = metadata();
    if (!_format->settingsForMetadata(chosen, quality))
        return;
    _changes[_format] = changesBetween(_format->metadataFrom(_contents.origin, _contents.metadata), chosen);
    updateWarnings();
}

QString QMSoundSaveController::warningStringForWarnings(const QStringList &warnings) {
    if (warnings.size() == 1)
        return warnings.front();
    QString list;
    for (const QString &warning : warnings)
        list += "- " + warning + '\n';
    return list;
}

void QMSoundSaveController::showWarning() {
    QMErrorPresenter::showMessage(tr("This format cannot keep everything"),
                                  warningStringForWarnings(_warnings), this);
}

void QMSoundSaveController::accept() {
    if (QFileInfo(directory(), _name->text()).isDir()) // the user wants to open this folder
        return QFileDialog::accept();
    if (const Format typed = formatOf(_name->text()); typed && typed != _format)
        setFormat(typed);
    setName(_name->text());
    askAboutLosses([this] { QFileDialog::accept(); });
}

void QMSoundSaveController::askAboutLosses(const std::function<void()> &goOn) {
    updateWarnings(); // the answer depends on the folder
    if (_warnings.isEmpty() || !platform::UserDefaults::standard().boolean("QMCheckFaithfulness"))
        return goOn();
    const auto answered = [panel = QPointer(this), goOn](QMErrorPresenter::Answer answer) {
        if (panel && answer == QMErrorPresenter::First)
            goOn();
    };
    QMErrorPresenter::showInfo({.message = tr("This format cannot keep everything. Save anyway?"),
                                .description = warningStringForWarnings(_warnings),
                                .buttons = {tr("Save"), tr("Cancel")}},
                               this, answered);
}
