#include "app/formats/RawImport.h"

#include "app/document/QMSoundDocument.h"
#include "app/formats/QMFileReader.h"
#include "app/shell/RecentFiles.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "framework/model/QMSoundQuality.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Errors.h"
#include "platform/desktop/DefaultsSettings.h"

#include <QComboBox>
#include <QFileDialog>
#include <QFileInfo>

using platform::CommandTable;
using platform::Result;
using platform::StreamDescription;
using platform::UserDefaults;

/// The formats. Settings store their indices.
static const struct {
    quint32 formatId = StreamDescription::LinearPcm;
    quint32 flags = 0;
    int packetBytes = 0; ///< per channel; 0 for an unused entry
    int packetFrames = 1;
} formats[] = {
    {.flags = StreamDescription::SignedInteger | StreamDescription::BigEndian, .packetBytes = 1},
    {.flags = StreamDescription::SignedInteger, .packetBytes = 2},
    {.flags = StreamDescription::SignedInteger | StreamDescription::BigEndian, .packetBytes = 2},
    {.flags = StreamDescription::SignedInteger, .packetBytes = 3},
    {.flags = StreamDescription::SignedInteger | StreamDescription::BigEndian, .packetBytes = 3},
    {.flags = StreamDescription::Float, .packetBytes = 4},
    {.flags = StreamDescription::Float | StreamDescription::BigEndian, .packetBytes = 4},
    {},
    {.formatId = SampleDecoder::AppleAdpcm, .packetBytes = 34, .packetFrames = 64},
    {.formatId = SampleDecoder::MuLaw, .packetBytes = 1},
    {.formatId = SampleDecoder::ALaw, .packetBytes = 1},
    {.flags = StreamDescription::SignedInteger, .packetBytes = 4},
    {.flags = StreamDescription::SignedInteger | StreamDescription::BigEndian, .packetBytes = 4},
};

/// The indices of the formats in the order of the form's list.
static constexpr int numbers[] = {0, 1, 2, 3, 4, 11, 12, 5, 6, 8, 9, 10};
static constexpr int Compressed = 9; ///< the entries from this one on are compressed

static StreamDescription description(int64_t index, double rate, int channels) {
    if (index < 0 || index >= int64_t(std::size(formats)))
        return {};
    const auto &format = formats[index];
    StreamDescription description = SampleDecoder::packets(
        format.formatId, rate, channels, format.packetBytes * channels, format.packetFrames);
    if (description.isPcm()) {
        description.flags = format.flags | StreamDescription::Packed;
        description.bitsPerChannel = quint32(8 * format.packetBytes);
    }
    return description;
}

Result<std::shared_ptr<QMFileReader>> RawImport::readerFor(const QString &path) {
    const UserDefaults &defaults = UserDefaults::standard();
    const double rate = defaults.number("QMImportRawSampleRate");
    const int64_t header = defaults.integer("QMImportRawHeaderSize");
    const int64_t channels = defaults.integer("QMImportRawChannels") + 1;
    if (!QMSoundQuality::isRate(rate))
        return platform::errorWithText(tr("No sound has such a sample rate."));
    if (header < 0)
        return platform::errorWithText(tr("The size of the header can't be negative."));
    if (channels < 1 || channels > 2)
        return platform::errorWithText(tr("Only mono and stereo can be imported."));
    return QMFileReader::readFromFile(
        path, description(defaults.integer("QMImportRawFormat"), rate, int(channels)), header);
}

const CommandTable &RawImport::commands() const {
    static const CommandTable table = CommandTable().add("importRawData:", &RawImport::importRawData);
    return table;
}

/// Asks first, because most people who choose this command only want to open a normal file.
void RawImport::importRawData() {
    const auto answered = [](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::First)
            platform::perform({.command = "openDocument:"});
        else if (answer == QMErrorPresenter::Third)
            chooseFiles();
    };
    QMErrorPresenter::showInfo(
        {.message = tr("Import files as raw data?"),
         .description = tr("Raw import takes every byte for sound and pays no attention to the file's "
                           "format. Sound files are opened with \"Open\"."),
         .buttons = {tr("Open"), tr("Cancel"), tr("Import Raw Data")},
         .icon = QMessageBox::Question,
         .silenceKey = "QMDontAskRawImport",
         .escape = QMErrorPresenter::Second},
        platform::frontWindow(), answered);
}

void RawImport::chooseFiles() {
    auto *dialog = new QFileDialog(platform::frontWindow(), tr("Import Raw Data"), recentFolder());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFiles);
    QObject::connect(dialog, &QFileDialog::filesSelected, &RawImport::chooseFormat);
    dialog->open();
}

void RawImport::chooseFormat(const QStringList &paths) {
    struct Dialog : QMGenericModalController {
        Dialog() : QMGenericModalController("ImportRawData") {
            auto *format = form()->findChild<QComboBox *>("format");
            for (int i = 0; i < format->count(); ++i)
                format->setItemData(i, numbers[i]);
            format->insertSeparator(Compressed);
            bindTo(new platform::DefaultsSettings(this));
        }
    };
    (new Dialog)->runModalWithParent(platform::frontWindow(), [paths](Dialog::Answer answer) {
        if (answer == Dialog::OK)
            open(paths);
    });
}

void RawImport::open(const QStringList &paths) {
    for (const QString &path : paths) {
        const auto reader = readerFor(path);
        if (!reader) {
            QMErrorPresenter::showMessage(tr("“%1” can't be imported.").arg(QFileInfo(path).fileName()),
                                          reader.error().text);
            continue;
        }
        QMSoundDocument::documentFromSource(*reader, QMSoundQuality((*reader)->format()),
                                            QFileInfo(path).completeBaseName());
    }
}
