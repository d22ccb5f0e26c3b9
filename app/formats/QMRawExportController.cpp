#include "app/formats/QMRawExportController.h"

#include "app/document/QMSoundDocument.h"
#include "app/shell/RecentFiles.h"
#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"
#include "platform/desktop/FileDialogs.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

using platform::AudioBuffers;
using platform::Error;
using platform::Result;
using platform::StreamDescription;
using platform::UserDefaults;

static constexpr int64_t BytesAtATime = 300000;

Result<> QMRawExportController::write(const QMSoundData &data, const QString &path, Endianness endianness,
                                      QMProcessing &task) try {
    auto replacement = platform::FileReplacement::begin(path);
    if (!replacement)
        return replacement.error();
    CFile file(CFileRec(replacement->path()), CFile::ReadWrite);

    const QMSoundQuality quality = data.quality();
    const StreamDescription format = quality.format();
    StreamDescription swapped = format;
    swapped.flags |= StreamDescription::BigEndian;
    const int64_t frameBytes = quality.sample(), most = BytesAtATime / frameBytes;
    std::vector<std::byte> block(size_t(most * frameBytes)), turned(block.size());
    const AudioBuffers from(block.data(), int64_t(block.size()), quality.channels());
    const AudioBuffers to(turned.data(), int64_t(turned.size()), quality.channels());
    for (int64_t position = 0; position < data.length(); position += most) {
        const int64_t frames = std::min(most, data.length() - position);
        data.read(block.data(), position, frames);
        if (endianness == BigEndian)
            platform::convertSamples(format, from, swapped, to, frames);
        const auto &written = endianness == BigEndian ? turned : block;
        if (!file.WriteBlock(written.data(), position * frameBytes, frames * frameBytes))
            return platform::errorWithCode(file.LastError());
        if (task.progressTask(double(position + frames) / double(data.length())))
            return Error::cancelled();
    }
    file.CloseFile();
    if (Result<> written = resultOf(file); !written)
        return written;
    return replacement->commit();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

const platform::CommandTable &QMRawExportController::commands() const {
    static const auto table =
        platform::CommandTable().add("exportRawData:", &QMRawExportController::exportRawData);
    return table;
}

bool QMRawExportController::validate(platform::CommandItem &) {
    return _document.currentTrack() && !_document.isSaving() && _document.length() > 0;
}

/// Exports a track when running edits have finished.
static void exportTrack(const QMSoundDocument &document, const std::shared_ptr<QMTrack> &track,
                        const QString &path, QMRawExportController::Endianness endianness) {
    const auto task = std::make_shared<QMTaskController>(document.window());
    task->setNotificationType("File Operation");
    task->startTaskWithName(QMRawExportController::tr("Export raw data"));
    platform::async([access = document.accessController(), sound = track->sound(), path, endianness, task] {
        Result<> written = Error::cancelled();
        if (access->accessWithTask(task)) {
            const QMSoundData data = sound->data();
            access->releaseAccess();
            written = QMRawExportController::write(data, path, endianness, *task);
        }
        task->stopTask();
        QMErrorPresenter::presentFailure(written);
    });
}

void QMRawExportController::exportRawData() {
    const QStringList kinds = {tr("Big-endian") + " (*.raw)", tr("Little-endian") + " (*.raw)"};
    auto *dialog = new platform::FilePanel(_document.window(), tr("Export Raw Data"), recentFolder());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setNameFilters(kinds);
    dialog->selectNameFilter(kinds.value(int(UserDefaults::standard().integer("QMRawEndianness"))));
    dialog->setDefaultSuffix("raw");
    const QString name = platform::fileNameFor(_document.displayName(), dialog->directory().path());
    dialog->selectFile(QMSoundFormatManager::sharedInstance().withoutExtension(name) + " (" + tr("Raw") +
                       ").raw");
    QObject::connect(dialog, &QFileDialog::fileSelected, &_document,
                     [this, dialog, kinds, track = _document.currentTrack()](const QString &path) {
                         const auto endianness = Endianness(kinds.indexOf(dialog->selectedNameFilter()));
                         UserDefaults::standard().setValue("QMRawEndianness", int(endianness));
                         exportTrack(_document, track, path, endianness);
                     });
    dialog->open();
}
