/// Gives damaged files to all readers of the editor. ./test does this for a moment. To go on for an hour, and
/// to keep the inputs that reach new code in /tmp/found:
///
///     fuzz-sound-files -detect_leaks=0 -max_total_time=3600 /tmp/found tests/fuzz/sound-files
///
/// An input that makes a reader crash or hang is written to the current folder. Put it into
/// tests/fuzz/sound-files together with the repair.
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"

#include <QCoreApplication>
#include <sys/mman.h>
#include <unistd.h>

void addFormats(); // adds the formats of the editor itself

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv) {
    // Never deleted, since the fuzzer ends without returning to its caller.
    new QCoreApplication(*argc, *argv);
    addFormats();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size) {
    static const int file = memfd_create("sound", 0);
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size))
        abort();
    const QString path = QString("/proc/self/fd/%1").arg(file);
    for (const auto &format : QMSoundFormatManager::sharedInstance().allReadableFormats()) {
        QVariantMap metadata;
        const auto tracks =
            format->reader()->readSoundFromFile(path, metadata, *QMTaskController::taskWithName({}));
        if (!tracks)
            continue;
        for (const auto &track : *tracks) {
            const QMSoundData &sound = track->sound()->data();
            const int64_t some = std::min<int64_t>(sound.length(), 100);
            std::vector<std::byte> frames(size_t(some * sound.quality().sample()));
            sound.read(frames.data(), sound.length() - some, some);
        }
    }
    return 0;
}
