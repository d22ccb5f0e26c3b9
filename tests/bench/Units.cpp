#include "app/units/QMAUWrapper.h"
#include "framework/sources/QMEffectChain.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/audio/units/UnitProcess.h"
#include "platform/events/Threads.h"
#include "tests/bench/Bench.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <algorithm>
#include <cmath>
#include <mutex>
#include <random>

using Samples = std::vector<float>; // interleaved

static constexpr int Rate = 48000;

/// Returns tones with noise, followed by silence.
static Samples soundWith(int channels, int64_t frames) {
    Samples samples(size_t(frames * channels));
    std::minstd_rand random;
    for (int64_t i = 0; i < frames * 3 / 4; i++)
        for (int channel = 0; channel < channels; channel++)
            samples[size_t(i * channels + channel)] =
                0.3F * float(std::sin(double(i) * (0.05 + 0.02 * channel))) +
                0.1F * (float(random() >> 8) / float(1 << 22) - 1);
    return samples;
}

namespace {

class Source : public QMAudioSource {
public:
    Source(const Samples &samples, int channels) :
        _samples(samples), _format(platform::StreamDescription::interleaved(Rate, channels, 32)) {}
    platform::StreamDescription format() const override { return _format; }
    void start() override { _position = 0; }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        const int64_t length = int64_t(_samples.size()) / _format.channels;
        frames = std::min(frames, length - _position);
        std::copy_n(_samples.data() + _position * _format.channels, frames * _format.channels,
                    buffers.samples<float>(0));
        _position += frames;
        return frames > 0;
    }

private:
    const Samples &_samples;
    const platform::StreamDescription _format;
    int64_t _position = 0;
};

} // namespace

/// Returns the sound after the units, or nothing if the editor can't run them.
static Samples rendered(const QMEffectChain::Units &units, const Samples &sound, int channels) {
    QMEffectChain chain(units);
    chain.setNeedsAll(true);
    chain.setSource(std::make_shared<Source>(sound, channels));
    chain.start();
    Samples result;
    const platform::AudioBlock block(chain.format(), 1 << 16);
    while (const int64_t frames = chain.retrieveAll(block.buffers(), block.frames()))
        for (int64_t i = 0; i < frames; i++)
            for (int channel = 0; channel < channels; channel++)
                result.push_back(block.buffers().samples<float>(channel)[i]);
    if (const auto error = chain.error())
        std::printf("%s\n", qPrintable(error->text));
    return chain.error() ? Samples() : result;
}

static Samples renderedByFfmpeg(const QMAudioUnitsHolder &unit, const Samples &sound) {
    QProcess ffmpeg;
    const QString uri = QString(unit.uri).replace(':', "\\\\:");
    ffmpeg.start("ffmpeg", {"-v", "error", "-f", "f32le", "-ar", QString::number(Rate), "-ac",
                            QString::number(unit.inputs), "-i", "-", "-af",
                            "asetnsamples=n=512:p=0,lv2=p=" + uri, "-f", "f32le", "-"});
    ffmpeg.write(reinterpret_cast<const char *>(sound.data()), qint64(sound.size() * sizeof(float)));
    ffmpeg.closeWriteChannel();
    if (!ffmpeg.waitForFinished(30'000) || ffmpeg.exitCode() != 0)
        return {};
    const QByteArray bytes = ffmpeg.readAllStandardOutput();
    Samples samples(size_t(bytes.size()) / sizeof(float));
    std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(float));
    return samples;
}

static int64_t latencyOf(const QMAUWrapper &unit) {
    const auto copy = unit.copy();
    const int channels = std::max(unit.holder().inputs, unit.holder().outputs);
    return copy->initialiseWithFormat(platform::StreamDescription::native(Rate, channels))
               ? copy->latency() - platform::UnitProcess::Latency
               : 0;
}

/// Returns the largest difference between the editor's samples and those of ffmpeg, which come late and may
/// have another number of channels.
static double difference(const Samples &ours, int channels, const Samples &theirs, int theirChannels,
                         int64_t latency) {
    double most = 0;
    const int64_t frames =
        std::min(int64_t(ours.size()) / channels, int64_t(theirs.size()) / theirChannels - latency);
    for (int64_t i = 0; i < frames; i++)
        for (int channel = 0; channel < theirChannels; channel++) {
            const double distance = std::abs(double(ours[size_t(i * channels + channel)]) -
                                             double(theirs[size_t((i + latency) * theirChannels + channel)]));
            most = distance <= most ? most : distance;
        }
    return most;
}

/// Returns the unit as it is read from a document that was saved after its window had been open.
static std::shared_ptr<QMEffectUnit> kept(const QMAudioUnitsHolder &holder) {
    const auto process = platform::UnitProcess::start(holder.uri);
    if (!process || !(*process)->send({{"rate", Rate}, {"shown", true}, {"settings", QVariantMap()}}))
        return nullptr;
    QMAUWrapper unit(holder);
    unit.setSettings({{"params", (*process)->receive(10'000).value_or(QVariantMap())["settings"]}});
    const auto archive = platform::writeArchive(platform::archivedValue(std::shared_ptr(unit.copy())));
    const auto read = archive
                          ? platform::readArchive(*archive, QMEffectUnitManager::sharedInstance().decoders())
                          : archive.error();
    return read ? platform::archivedObject<QMEffectUnit>(*read) : nullptr;
}

static void compareWithFfmpeg() {
    const auto holders = QMAudioUnitsHolder::allHolders();
    std::mutex mutex;
    std::atomic<size_t> next = 0;
    int theirs = 0, ours = 0, same = 0, keep = 0;
    platform::parallel(4, [&](int) {
        for (size_t i = next++; i < holders.size(); i = next++) {
            const QMAudioUnitsHolder &holder = holders[i];
            const int channels = std::max(holder.inputs, holder.outputs);
            const Samples mono = soundWith(holder.inputs, Rate);
            Samples sound = mono;
            if (holder.inputs < channels) {
                sound.clear();
                for (const float sample : mono)
                    sound.insert(sound.end(), 2, sample);
            }
            const QMAUWrapper unit(holder);
            const Samples result = rendered({std::make_shared<QMAUWrapper>(holder)}, sound, channels);
            const Samples expected = renderedByFfmpeg(holder, mono);
            const double distance =
                result.empty() || expected.empty()
                    ? -1
                    : difference(result, channels, expected, holder.outputs, latencyOf(unit));
            const auto again = result.empty() ? nullptr : kept(holder);
            const bool isKept = again && rendered({again}, sound, channels) == result;
            const std::lock_guard lock(mutex);
            keep += isKept;
            if (!isKept && !result.empty())
                std::printf("  %s: other sound after it was saved\n", qPrintable(holder.uri));
            ours += !result.empty();
            theirs += !expected.empty();
            same += distance >= 0 && distance < 1e-4;
            if (distance < 0 || distance >= 1e-4)
                std::printf("  %s: %s %g\n", qPrintable(holder.uri),
                            result.empty()     ? "not by the editor"
                            : expected.empty() ? "not by ffmpeg"
                                               : "differs by",
                            distance);
        }
    });
    std::printf(
        "%zu effect units: %d work here, %d in ffmpeg, %d give the same in both, %d after they were saved\n",
        holders.size(), ours, theirs, same, keep);
}

/// Compares the time for ten minutes of stereo.
static void compareSpeed() {
    const auto holder = QMAudioUnitsHolder::holderForUri("http://drobilla.net/plugins/mda/Delay");
    if (!holder)
        return;
    const QString filter = "lv2=p=" + QString(holder->uri).replace(':', "\\\\:");
    const Samples sound = soundWith(2, 600 * Rate);
    for (const int count : {1, 5}) {
        QStringList filters = {"asetnsamples=n=512:p=0"};
        QMEffectChain::Units units;
        for (int i = 0; i < count; i++) {
            filters += filter;
            units.push_back(std::make_shared<QMAUWrapper>(*holder));
        }
        compare(qPrintable(QString("%1 effect units").arg(count)), [&] { rendered(units, sound, 2); },
                {{"ffmpeg",
                  {"-v", "error", "-y", "-f", "s16le", "-ar", "48000", "-ac", "2", "-t", "600", "-i",
                   hourOfSound(), "-af", filters.join(','), "-f", "f32le", resultFile()}}});
    }
}

void benchUnits() {
    // Some units write files into the home folder.
    qputenv("HOME", resultFile().toUtf8() + "-home");
    platform::InstalledUnits::allWaiting();
    QMAUWrapper::addMaker();
    compareSpeed();
    compareWithFfmpeg();
}
