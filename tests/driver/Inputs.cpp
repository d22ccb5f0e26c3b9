#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/inputs/QMRecorderSource.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/model/QMRecordedData.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Notifications.h"
#include "platform/system/UserDefaults.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <cmath>
#include <thread>

static QString row(bool isChosen, const QString &name, const QString &id) {
    return QString(" %1 %2  %3\n").arg(isChosen ? "*" : " ", name.leftJustified(32), jsonText(id));
}

static QString listInputs(Driver &, Words &) {
    const auto chosen = defaultDevice(QMChannelMap::Input);
    const QString program = platform::UserDefaults::standard().string("QMSystemRecordingSettings");
    QString text;
    for (const QMDeviceDescription &device : deviceList(QMChannelMap::Input)) {
        text += row(device == chosen, device.text("source"), device.summary());
        if (device.factory == QMSoundSourceFactory::forPrograms)
            for (const platform::AudioProgram &each : platform::Devices::shared().programs())
                text += row(each.id == program, "    " + each.name, each.id);
    }
    return text.chopped(1);
}

/// Returns the chosen input, or a radio station.
static QMDeviceDescription inputIn(Words &words, std::optional<int> seconds) {
    if (seconds)
        return defaultDevice(QMChannelMap::Input);
    return QMDeviceDescription::forStation({{"url", words.next("An address")}},
                                           QMSoundSourceFactory::forStations);
}

/// Records an input as floats, with the times at which its titles began.
class Listener : public QObject {
public:
    explicit Listener(const std::shared_ptr<QMRecorderSource> &source) :
        _source(source), _data({source->interRate(), 4, int(source->format().channels)}) {
        platform::Notifications::observe(this, QMRecorderSource::TitleChanged, source, &Listener::take);
        source->start();
        _thread = std::jthread([this] { record(); });
    }
    /// Call this after stopping the source.
    QMSoundData finish() {
        _thread.join();
        return _data.data();
    }
    const QVariantList &titles() const { return _titles; }

private:
    void take(const platform::Notice &notice) {
        const auto title = notice.details.value<QMRecorderSource::Title>();
        const double seconds = double(_source->frameAt(title.begin).value_or(0)) / _source->interRate();
        _titles.append(QVariant(QVariantList{std::round(seconds * 100) / 100, title.text}));
    }
    void record() {
        const platform::AudioBlock block(_source->format(), 4096);
        const int channels = block.buffers().count();
        std::vector<float> frames(size_t(block.frames() * channels));
        do {
            int64_t count = block.frames();
            if (!_source->retrieveData(block.buffers(), count))
                continue;
            for (size_t i = 0; i < size_t(count * channels); i++)
                frames[i] = block.buffers().samples<float>(int(i) % channels)[i / size_t(channels)];
            if (!_data.append(frames.data(), count))
                return;
        } while (_source->moreToCome());
        _source->stop();
    }

    const std::shared_ptr<QMRecorderSource> _source;
    QMRecordedData _data;
    QVariantList _titles;
    std::jthread _thread;
};

static void save(const QMSoundData &data, const QString &path) {
    const auto format =
        QMSoundFormatManager::sharedInstance().formatForExtension(QFileInfo(path).suffix().toLower());
    if (!format || !format->properties().canWrite)
        throw Refusal{"There is no such format"};
    const auto written = format->writer()->writeTracks({QMTrack::trackForSound(QMSound::soundWithData(data))},
                                                       path, {}, *QMTaskController::taskWithName("Save"));
    if (!written)
        throw Refusal{written.error().text};
}

static QString listen(Driver &, Words &words) {
    std::optional<int> seconds = words.wholeNumber();
    const QMDeviceDescription device = inputIn(words, seconds);
    if (!seconds)
        seconds = int(words.number("Seconds"));
    const auto source = device.factory->sourceForDescription(device);
    if (const auto started = source->startStreaming(); !started)
        throw Refusal{started.error().text};
    if (device.factory == QMSoundSourceFactory::forStations)
        (void)source->setPlayThrough(true); // works only if there is an output
    Listener listener(source);
    QVariantList levels = {0.0, 0.0};
    QVariant heard;
    QElapsedTimer time;
    for (time.start(); time.elapsed() < *seconds * 1000;) {
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        for (int side = 0; side < 2; side++)
            levels[side] = std::max(levels[side].toDouble(), double(source->level(side)));
        if (heard.isNull() && levels[0].toDouble() > 0)
            heard = double(time.elapsed()) / 1000;
    }
    const auto problem = source->problem();
    const QVariantMap answer = {{"levels", levels},
                                {"heardAfter", heard},
                                {"clipped", source->isClipped(0) || source->isClipped(1)},
                                {"quality", source->hardwareQuality()},
                                {"titles", listener.titles()},
                                {"problem", problem ? problem->text : QString()}};
    source->stopStreaming();
    const QMSoundData data = listener.finish();
    if (!words.atEnd())
        save(data, words.next("A path"));
    return jsonText(answer);
}

static const Lines lines = {
    {"inputs",
     "Lists the inputs, and the programs whose sound can be recorded. \"default QMInputDeviceSummary ID\"\n"
     "chooses an input, and \"default QMSystemRecordingSettings ID\" a program.",
     listInputs},
    {"listen [ADDRESS] SECONDS [PATH]",
     "Records the chosen input, or plays and records the radio station with that address. Answers after\n"
     "how many seconds it was heard, its highest levels (25 at most), its quality, and when its titles "
     "began.",
     listen},
};
