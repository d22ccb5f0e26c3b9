#include "tests/support/CodecTest.h"

#include <cmath>
#include <mutex>

namespace {

/// A kind of file that is decoded in pieces, with programs that encode it and that decode it as a whole.
struct Kind {
    const char *extension;
    QStringList encoder, decoder;
    int bits; ///< per sample that the decoder delivers; 32: floats
    const char *name = extension;
    QStringList sound = {"pinknoise"};
};

class Pieces : public CodecTest, public testing::WithParamInterface<Kind> {
protected:
    Pieces() : CodecTest(GetParam().extension) {}

    QByteArray run(QStringList words) const {
        words.replaceInStrings("WAVE", wave).replaceInStrings("FILE", saved);
        return outputOf(words.takeFirst(), words);
    }
    /// Returns the largest difference from the decoder's samples, in steps of its last bit.
    double difference(const QMSoundData &data) const {
        std::vector<float> ours(size_t(data.length() * data.quality().channels()));
        data.read(ours.data(), 0, data.length());
        const QByteArray theirs = run(GetParam().decoder);
        if (theirs.size() != qsizetype(ours.size()) * GetParam().bits / 8)
            return INFINITY;
        double most = 0;
        for (size_t i = 0; i < ours.size(); i++)
            most = std::max(most, GetParam().bits == 32
                                      ? std::abs(ours[i] - reinterpret_cast<const float *>(theirs.data())[i])
                                      : std::abs(ours[i] * 32768.0 -
                                                 reinterpret_cast<const int16_t *>(theirs.data())[i]));
        return most;
    }

    const QString wave = folder.filePath("sound.wav");
};

/// Collects the log of the program for as long as the object lives. Any thread may write to it.
class Logged {
public:
    Logged() : _before(qInstallMessageHandler(note)) { text().clear(); }
    ~Logged() { qInstallMessageHandler(_before); }
    Q_DISABLE_COPY_MOVE(Logged)

    static std::string all() {
        const std::lock_guard lock(mutex());
        return text().toStdString();
    }

private:
    static QString &text() {
        static QString text;
        return text;
    }
    static std::mutex &mutex() {
        static std::mutex mutex;
        return mutex;
    }
    static void note(QtMsgType, const QMessageLogContext &, const QString &message) {
        const std::lock_guard lock(mutex());
        text() += message;
    }

    const QtMessageHandler _before;
};

} // namespace

TEST_P(Pieces, AreWhatOneDecoderMakes) {
    outputOf("sox", QStringList{"-V1", "-n", "-r", "44100", "-b", "16", "-c", "2", wave, "synth", "25"} +
                        GetParam().sound + QStringList{"gain", "-12"});
    run(GetParam().encoder);
    const Logged logged;
    const platform::Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    EXPECT_THAT(Logged::all(), testing::Not(testing::HasSubstr("read in one go")));
    EXPECT_LT(difference(tracks->front()->sound()->data()), GetParam().bits == 32 ? 1e-30 : 1);
}

INSTANTIATE_TEST_SUITE_P(
    Decoded, Pieces,
    testing::Values(
        Kind{"flac", {"flac", "-s", "-f", "-0", "WAVE", "-o", "FILE"}, {"sox", "FILE", "-t", "s16", "-"}, 16},
        Kind{"mp3",
             {"lame", "--quiet", "-f", "WAVE", "FILE"},
             {"mpg123", "-q", "-e", "f32", "-s", "FILE"},
             32},
        Kind{"ogg", {"oggenc", "-Q", "WAVE", "-o", "FILE"}, {"oggdec", "-Q", "-R", "-o", "-", "FILE"}, 16},
        // Its pages don't count its frames any more.
        Kind{"ogg",
             {"sh", "-c",
              "oggenc -Q WAVE -o - | ffmpeg -v error -ss 3.3 -i - -c copy -output_ts_offset 5 -f ogg -y "
              "\"$0\"",
              "FILE"},
             {"oggdec", "-Q", "-R", "-o", "-", "FILE"},
             16,
             "cut"},
        Kind{"opus",
             {"opusenc", "--quiet", "WAVE", "FILE"},
             {"opusdec", "--quiet", "--float", "--rate", "44100", "FILE", "-"},
             32},
        // This kind of Opus never becomes independent of where decoding began.
        Kind{"opus",
             {"opusenc", "--quiet", "--speech", "--bitrate", "16", "WAVE", "FILE"},
             {"opusdec", "--quiet", "--float", "--rate", "44100", "FILE", "-"},
             32,
             "speech",
             {"sine", "200"}}),
    [](const auto &info) { return std::string(info.param.name); });
