#include "app/radio/QMInternetStreamSource.h"

#include "app/radio/QMInternetStreamer.h"
#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Notifications.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Judge.h"
#include "tests/support/Puller.h"
#include "tests/support/Samples.h"
#include "tests/support/WebServer.h"

#include <QTemporaryDir>
#include <algorithm>
#include <gmock/gmock.h>

using namespace platform;
using testing::HasSubstr;

namespace {

constexpr int Interval = 1000; ///< bytes of sound between two places for titles

/// Returns a stream of 128 kbit/s with a new title after each second. The places for titles in between are
/// empty.
QByteArray withTitles(const QByteArray &sound) {
    QByteArray stream;
    for (qsizetype at = 0; at < sound.size(); at += Interval) {
        if (at > 0) {
            const QByteArray title = "StreamTitle='" + QByteArray::number(at / 16000) + "';";
            stream += at % 16000 == 0 ? char(2) + title.leftJustified(32, '\0') : QByteArray(1, '\0');
        }
        stream += sound.mid(at, Interval);
    }
    return stream;
}

class InternetStream : public testing::Test {
protected:
    InternetStream() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
    }

    /// Returns the encoded file of a sound that lasts five seconds and never repeats itself.
    QByteArray sound(const QString &extension) {
        const QString wave = folder.filePath("sound.wav"), path = folder.filePath("sound." + extension);
        outputOf("sox",
                 {"-V1",   "-R", "-n",         "-r",    "44100", "-c",   "2",    "-b",       "16",   wave,
                  "synth", "5",  "brownnoise", "synth", "5",     "sine", "fmod", "200-2000", "gain", "-6"});
        if (extension == "mp3")
            outputOf("lame", {"--quiet", "-b", "128", wave, path});
        else
            outputOf("oggenc", {"-Q", "-t", "Tune", "-a", "Band", "-o", path, wave});
        return readFile(path).value_or(QByteArray());
    }
    /// Returns the left channel of the file as the editor opens it.
    std::vector<float> opened(const QString &extension) {
        QVariantMap metadata;
        const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(extension);
        const auto tracks = format->reader()->readSoundFromFile(
            folder.filePath("sound." + extension), metadata, *QMTaskController::taskWithName("Open"));
        const QMSoundData data = tracks.value().front()->sound()->data();
        std::vector<float> samples(size_t(data.length() * 2)), left;
        data.read(samples.data(), 0, data.length());
        for (size_t i = 0; i < samples.size(); i += 2)
            left.push_back(samples[i]);
        return left;
    }

    std::shared_ptr<QMInternetStreamSource> sourceFor(const QUrl &url) {
        const auto source = std::make_shared<QMInternetStreamSource>();
        const QString typed = url.toString().remove("http://");
        source->setDevice({{{"url", typed}, {"stream", "Radio"}}, nullptr});
        source->setInterRate(44100);
        return source;
    }
    /// Lets time pass until the source reports a problem whose text contains the given one.
    void runUntil(const QMRecorderSource &source, const char *problem) {
        EXPECT_TRUE(comesTrue([&] {
            devices.run(0.1);
            const auto now = source.problem();
            return now && now->text.contains(problem);
        })) << problem
            << ", not " << source.problem().value_or(Error()).text.toStdString();
    }

    FakeDevices devices;
    QTemporaryDir folder;
};

struct Titles : QObject {
    explicit Titles(const std::shared_ptr<QMRecorderSource> &from) : source(from) {
        Notifications::observe(this, QMRecorderSource::TitleChanged, from, &Titles::hear);
    }
    void hear(const Notice &notice) {
        const auto title = notice.details.value<QMRecorderSource::Title>();
        all.emplace_back(title.text, double(source->frameAt(title.begin).value_or(-1)) / 44100);
    }
    const std::shared_ptr<QMRecorderSource> source;
    std::vector<std::pair<QString, double>> all; ///< each title with the second at which it began
};

/// Waits, without letting time pass, until a streamer has delivered all of its sound.
class Ending : QMStreamerDelegate {
public:
    explicit Ending(const QMInternetStreamSource &source) : _streamer(source.streamer()) {
        _streamer->addDelegate(this);
    }
    ~Ending() override { _streamer->removeDelegate(this); }
    void wait() const {
        EXPECT_TRUE(comesTrue([this] { return _isThere.load(); }));
    }
    /// Waits for a part of a sound whose station stays silent at its end.
    void waitForFrames(int64_t frames) const {
        EXPECT_TRUE(comesTrue([&] { return _frames >= frames; }));
    }

private:
    void pushData(QMStreamer &, const AudioBuffers &, int64_t frames) override { _frames += frames; }
    void reportError(QMStreamer &, const Error &) override { _isThere = true; }

    const std::shared_ptr<QMInternetStreamer> _streamer;
    std::atomic<bool> _isThere = false;
    std::atomic<int64_t> _frames = 0;
};

TEST_F(InternetStream, IsRecordedAsItsFileSounds) {
    const QByteArray mp3 = sound("mp3"), ogg = sound("ogg");
    // A tag of 300,000 bytes, as one with a picture has.
    const QByteArray cover = QByteArray("ID3\3\0\0\0\x12\x27\x60", 10) + QByteArray(300'000, 'x');
    const QByteArrayList unknown = {"Content-Type: application/octet-stream"};
    const WebServer server({{"/plain", {.content = mp3}},
                            {"/titles",
                             {.content = withTitles(mp3),
                              .headers = {"icy-metaint: 1000", "Content-Type: Audio/MPEG;charset=x"},
                              .status = "ICY 200 OK",
                              .crumbs = true}},
                            {"/ogg", {.content = ogg, .headers = {"Content-Type: application/ogg"}}},
                            {"/episode.mp3", {.content = cover + mp3, .headers = unknown}},
                            {"/unnamed", {.content = cover + mp3, .headers = unknown}}});
    const struct {
        const char *path, *extension, *quality;
        std::vector<QString> titles;
    } cases[] = {{"/plain", "mp3", "Mp3 (128k)", {}},
                 {"/titles", "mp3", "Mp3 (128k)", {"1", "2", "3", "4", "5"}},
                 {"/ogg", "ogg", "Ogg (112k)", {"Band - Tune"}},
                 {"/episode.mp3", "mp3", "Mp3 (128k)", {}},
                 {"/unnamed", "mp3", "Mp3 (128k)", {}}};
    for (const auto &[path, extension, quality, expected] : cases) {
        SCOPED_TRACE(path);
        const auto source = sourceFor(server.url(path));
        const Titles titles(source);
        const Ending ending(*source);
        Puller puller(source);
        ending.wait();
        runUntil(*source, "at its end");
        EXPECT_EQ(source->hardwareQuality(), quality);
        puller.finish();
        const std::vector<float> file = opened(extension);
        EXPECT_EQ(puller.channels[0].size(), file.size());
        EXPECT_TRUE(std::ranges::equal(puller.channels[0], file));
        ASSERT_TRUE(comesTrue([&] { return titles.all.size() == expected.size(); }));
        for (size_t i = 0; i < expected.size(); i++) {
            EXPECT_EQ(titles.all[i].first, expected[i]);
            EXPECT_NEAR(titles.all[i].second, expected[i].toDouble(), 0.1);
        }
    }
}

TEST_F(InternetStream, TellsWhetherTheBitRateOfItsFramesVaries) {
    sound("mp3");
    const auto encoded = [this](const QString &tool, const QStringList &arguments) {
        const QString path = folder.filePath(tool + ".mp3");
        outputOf(tool, QStringList(arguments) << path);
        return readFile(path).value_or(QByteArray());
    };
    const QString wave = folder.filePath("sound.wav");
    const QByteArray constant = encoded("ffmpeg", {"-v", "error", "-i", wave, "-b:a", "128k"}),
                     varying = encoded("lame", {"--quiet", "-V", "4", wave});
    // The header of the first file claims a variable rate. The second one is sent without its header, as
    // stations do.
    const WebServer server(
        {{"/constant", {.content = constant}}, {"/varying", {.content = varying.mid(5000)}}});
    for (const auto &[path, quality] : {std::pair("/constant", "Mp3 (128k)"), {"/varying", "Mp3 (VBR)"}}) {
        const auto source = sourceFor(server.url(path));
        const Ending ending(*source);
        Puller puller(source);
        ending.wait();
        EXPECT_EQ(source->hardwareQuality(), quality);
        puller.finish();
    }
}

TEST_F(InternetStream, TakesANewTitleAndRateFromOggStations) {
    const auto part = [this](const char *rate, const char *title) {
        const QString wave = folder.filePath("part.wav");
        outputOf("sox", {"-V1", "-n", "-r", rate, "-c", "2", "-b", "16", wave, "synth", "2", "sine", "440"});
        return outputOf("oggenc", {"-Q", "-t", title, "-o", "-", wave});
    };
    // A listener tunes in at any place of the stream.
    const QByteArray rest = part("44100", "Before").mid(5000);
    const WebServer server({{"/live.ogg", {.content = rest + part("48000", "One") + part("22050", "Two")}}});
    const auto source = sourceFor(server.url("/live.ogg"));
    const Titles titles(source);
    const Ending ending(*source);
    Puller puller(source);
    ending.wait();
    runUntil(*source, "at its end");
    ASSERT_TRUE(comesTrue([&] { return titles.all.size() == 2; }));
    puller.finish();
    EXPECT_NEAR(double(puller.length()), 4 * 44100, 100);
    EXPECT_EQ(titles.all.front().first, "One");
    EXPECT_EQ(titles.all.back().first, "Two");
    EXPECT_NEAR(titles.all.back().second, 2, 0.1);
}

TEST_F(InternetStream, SaysWhyNothingIsHeard) {
    // Two headers are as far from each other as those of two MP3 frames.
    const QByteArray header = "\xFF\xFB\x90\x64",
                     likeFrames = QByteArray(50, 'x') + header + QByteArray(413, 'x') + header;
    const WebServer server(
        {{"/page", {.content = "<html>Welcome", .headers = {"Content-Type: text/html"}}},
         {"/aac", {.content = "x", .headers = {"Content-Type: audio/aacp"}, .endless = true}},
         {"/anything", {.content = "What is this? ", .endless = true}},
         {"/noise", {.content = likeFrames, .endless = true}}});
    const struct {
        const char *path, *problem;
    } cases[] = {{"/page", "(text/html)"},
                 {"/aac", "AAC"},
                 {"/anything", "unknown"},
                 {"/noise", "unknown"},
                 {"/nowhere", "refuses with error 404"}};
    for (const auto &[path, problem] : cases) {
        const auto source = sourceFor(server.url(path));
        EXPECT_FALSE(source->problem());
        EXPECT_TRUE(source->setRunningState(true));
        EXPECT_TRUE(source->problem());
        runUntil(*source, problem);
    }
}

TEST_F(InternetStream, GoesOnWhenItsConnectionBreaksAndMarksEachPlace) {
    const WebServer server({{"/mp3", {.content = sound("mp3"), .missing = 1}},
                            {"/ogg", {.content = sound("ogg"), .missing = 1}}});
    const QString gap = "Connection interrupted", title = "Band - Tune";
    const struct {
        const char *path;
        std::vector<std::pair<QString, double>> titles;
    } cases[] = {{"/mp3", {{gap, 5}, {gap, 10}}},
                 {"/ogg", {{title, 0}, {gap, 5}, {title, 5}, {gap, 10}, {title, 10}}}};
    for (const auto &[path, expected] : cases) {
        SCOPED_TRACE(path);
        const auto source = sourceFor(server.url(path));
        const Titles titles(source);
        Puller puller(source);
        EXPECT_TRUE(comesTrue([&] {
            devices.run(0.1);
            return puller.length() > 13 * 44100 && titles.all.size() >= expected.size();
        }));
        ASSERT_GE(titles.all.size(), expected.size());
        for (size_t i = 0; i < expected.size(); i++) {
            EXPECT_EQ(titles.all[i].first, expected[i].first);
            EXPECT_NEAR(titles.all[i].second, expected[i].second, 0.1);
        }
    }
}

TEST_F(InternetStream, ItsFramesStandStillWhileNoSoundComes) {
    const WebServer server({{"/", {.content = sound("mp3"), .silent = true}}});
    const auto source = sourceFor(server.url("/"));
    const Ending ending(*source);
    const Puller puller(source);
    ending.waitForFrames(5 * 44100 - 100);
    EXPECT_TRUE(comesTrue([&] {
        devices.run(0.1);
        return puller.length() > 4 * 44100 && source->problem();
    }));
    devices.run(30);
    EXPECT_NEAR(double(source->frameAt(devices.now()).value_or(0)), 5 * 44100, 100);
}

TEST_F(InternetStream, IsSharedAndStopsAtOnce) {
    const QByteArray mp3 = sound("mp3");
    const WebServer server({{"/", {.content = mp3, .endless = true}}, {"/silent", {.silent = true}}});
    const auto first = sourceFor(server.url("/")), second = sourceFor(server.url("/"));
    EXPECT_EQ(first->streamer(), second->streamer());
    for (int i = 0; i < 20; i++) {
        EXPECT_TRUE(first->setRunningState(true));
        EXPECT_TRUE(second->setRunningState(true));
        const auto silent = sourceFor(server.url("/silent"));
        EXPECT_TRUE(silent->setRunningState(true));
        if (i % 4 == 0)
            EXPECT_TRUE(comesTrue([&] {
                devices.run(0.1);
                return !first->problem() && !second->problem();
            }));
        EXPECT_TRUE(first->setRunningState(false));
        EXPECT_TRUE(first->streamer()->isStreaming());
        EXPECT_TRUE(second->setRunningState(false));
        EXPECT_FALSE(first->streamer()->isStreaming());
    }
}

} // namespace
