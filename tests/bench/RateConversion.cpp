#include "framework/sources/QMAudioConverter.h"
#include "platform/system/UserDefaults.h"
#include "tests/bench/Bench.h"

#include <QDir>
#include <QFile>
#include <QThread>
#include <sched.h>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::StreamDescription;

namespace {

class FileSource : public QMAudioSource {
public:
    explicit FileSource(const QString &path) : _file(path) {
        if (!_file.open(QFile::ReadOnly | QFile::Unbuffered))
            qFatal("No file %s", qPrintable(path));
    }
    StreamDescription format() const override { return StreamDescription::interleaved(44100, 2, 16); }
    bool retrieveData(const AudioBuffers &buffers, int64_t &frames) override {
        frames = _file.read(buffers.samples<char>(0), frames * 4) / 4;
        return frames > 0;
    }

private:
    QFile _file;
};

} // namespace

static void convert() {
    const StreamDescription format = StreamDescription::interleaved(48000, 2, 16);
    QMAudioConverter converter(std::make_shared<FileSource>(hourOfSound()), format);
    converter.setMaster(true);
    converter.start();
    QFile file(resultFile());
    bool written = file.open(QFile::WriteOnly | QFile::Unbuffered);
    const AudioBlock block(format, 1 << 18);
    while (const int64_t frames = converter.retrieveAll(block.buffers(), block.frames()))
        written = written && file.write(block.buffers().samples<char>(0), frames * 4) == frames * 4;
    if (!written || file.size() != int64_t(3600) * 48000 * 4)
        qFatal("The result is not an hour long");
}

/// Restricts the editor and the programs that it starts to some cores of the machine.
static void useCores(int count) {
    cpu_set_t cores;
    CPU_ZERO(&cores);
    for (int core = 0; core < count; core++)
        CPU_SET(core, &cores);
    for (const QString &thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        sched_setaffinity(thread.toInt(), sizeof cores, &cores);
}

void benchRateConversion() {
    platform::UserDefaults::standard().setValue("QMHighQuality", 3);
    const QStringList raw = {"-t", "raw", "-e", "signed", "-b", "16", "-c", "2", "-r"};
    const Rival sox = {"sox", QStringList("-V1") + raw + QStringList{"44100", hourOfSound()} + raw +
                                  QStringList{"48000", resultFile(), "rate", "-h"}};
    const auto ffmpeg = [](const QString &resampler) -> Rival {
        return {"ffmpeg",
                {"-v", "error", "-y", "-f", "s16le", "-ar", "44100", "-ac", "2", "-i", hourOfSound(), "-af",
                 "aresample=48000:" + resampler, "-f", "s16le", resultFile()}};
    };
    compare("An hour of stereo from 44.1 to 48 kHz", convert, {sox, ffmpeg("resampler=swr")});
    useCores(1);
    compare("The same on one core, as ffmpeg does it with soxr", convert,
            {ffmpeg("resampler=soxr:precision=24")});
    useCores(QThread::idealThreadCount());
}
