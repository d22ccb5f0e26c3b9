#include "framework/sources/QMAudioSource.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMTaskController.h"
#include "framework/sources/QMSoundReader.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"

#include <QCoreApplication>
#include <QScopeGuard>
#include <cmath>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::Error;
using platform::Result;
using platform::StreamDescription;

bool QMAudioSource::handlesFormat(const StreamDescription &) const { return false; }

bool QMAudioSource::setFormat(const StreamDescription &format) { return handlesFormat(format); }

StreamDescription QMAudioSource::closestFormatTo(const StreamDescription &format) const { return format; }

int64_t QMAudioSource::retrieveAll(const AudioBuffers &buffers, int64_t frames) {
    const int64_t frameBytes = format().bytesPerFrame;
    int64_t done = 0;
    while (done < frames) {
        int64_t count = frames - done;
        if (!retrieveData(buffers.after(done * frameBytes), count) || count == 0)
            break;
        done += count;
    }
    return done;
}

Result<> QMAudioSource::pullToExhaustion(QMProcessing &task) {
    const AudioBlock block(format(), 50000);
    bool cancelled = false;
    int64_t frames = 0;
    task.startIndeterminate();
    start();
    do {
        frames = block.frames();
        if (!retrieveData(block.buffers(), frames))
            frames = 0;
        cancelled = task.progressTask(approximatePos());
    } while (frames > 0 && !cancelled);
    const std::optional<Error> failure = cancelled ? Error::cancelled() : error();
    stop();
    task.stopIndeterminate();
    if (failure)
        return *failure;
    return {};
}

Result<> QMAudioSource::applyToTrack(const std::shared_ptr<QMTrack> &track,
                                     const std::optional<QMSoundSelection> &selection,
                                     const std::shared_ptr<QMTaskController> &task) {
    const std::shared_ptr<QMAccessController> access = track->accessController();
    if (!access->accessWithTask(task))
        return Error::cancelled();
    const auto released = access->autoreleaseAccess();
    task->setTaskName(QCoreApplication::translate("QMAudioSource", "Process sound"));

    const std::shared_ptr<QMSound> sound = track->sound();
    const QMSoundSelection range =
        selection ? selection->forChannels(sound->quality().channels()) : track->selectionForEffect();
    const QMSoundSelection extended = track->extendSelection(range, track->smartEditLength());
    readFrom(QMSoundReader::readSound(sound, extended));
    setSelection(extended);
    const auto rendered = QMSound::soundFromSource(
        shared_from_this(), sound->quality().qualityForSelection(extended), task.get());
    if (!rendered)
        return rendered.error();

    // An effect may have made the sound longer or shorter, with what came along to fade over.
    const QMSoundData data = (*rendered)->data();
    const double ratio = extended.isEmpty() ? 1 : double(data.length()) / double(extended.length());
    const auto scaled = [&](int64_t position) {
        return std::llround(double(position - extended.start()) * ratio);
    };
    const QMTrackPiece piece{data, scaled(range.start()), data.length() - scaled(range.end()),
                             extended.start() == range.start(), extended.end() == range.end()};
    const QString name =
        effectName().isEmpty() ? QCoreApplication::translate("QMAudioSource", "Effect") : effectName();
    try {
        track->replace(range, piece, name);
    } catch (const QMStorageError &error) { // by the fades, or the channels that stay
        return platform::errorWithText(error.what());
    }
    return {};
}

Result<> QMAudioSource::applyToTrack(const std::shared_ptr<QMTrack> &track) {
    const auto task = QMTaskController::taskWithName(
        QCoreApplication::translate("QMAudioSource", "Apply effect '%1'").arg(effectName()));
    const auto stopped = qScopeGuard([&] { task->stopTask(); });
    return applyToTrack(track, {}, task);
}
