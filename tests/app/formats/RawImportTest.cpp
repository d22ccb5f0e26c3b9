#include "app/formats/RawImport.h"

#include "app/formats/QMFileReader.h"
#include "framework/model/QMSound.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Judge.h"
#include "tests/support/Samples.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using platform::UserDefaults;

static void set(int format, int channels, qint64 header, double rate = 8000) {
    UserDefaults &defaults = UserDefaults::standard();
    defaults.setValue("QMImportRawFormat", format);
    defaults.setValue("QMImportRawChannels", channels - 1);
    defaults.setValue("QMImportRawHeaderSize", header);
    defaults.setValue("QMImportRawSampleRate", rate);
}

static QMSoundData imported(const QString &path) {
    const auto reader = RawImport::readerFor(path).value();
    return QMSound::soundFromSource(reader, QMSoundQuality((*reader).format())).value()->data();
}

/// Reads the same sound, written by sox in each format.
TEST(RawImport, ReadsEveryFormatThatTheMenuOffers) {
    const QTemporaryDir folder;
    const struct {
        int format;
        QStringList options;
        double tolerance;
    } cases[] = {
        {0, {"-e", "signed", "-b", "8"}, 0.01},
        {1, {"-e", "signed", "-b", "16", "-L"}, 1e-4},
        {2, {"-e", "signed", "-b", "16", "-B"}, 1e-4},
        {3, {"-e", "signed", "-b", "24", "-L"}, 1e-6},
        {4, {"-e", "signed", "-b", "24", "-B"}, 1e-6},
        {5, {"-e", "float", "-b", "32", "-L"}, 1e-6},
        {6, {"-e", "float", "-b", "32", "-B"}, 1e-6},
        {9, {"-e", "mu-law"}, 0.03},
        {10, {"-e", "a-law"}, 0.03},
        {11, {"-e", "signed", "-b", "32", "-L"}, 1e-6},
        {12, {"-e", "signed", "-b", "32", "-B"}, 1e-6},
    };
    for (const auto &[format, options, tolerance] : cases) {
        const QString path = folder.filePath("a.raw");
        outputOf("sox", QStringList{"-n", "-D", "-r", "8000", "-c", "2", "-t", "raw"} + options +
                            QStringList{path, "synth", "1", "sine", "400", "sine", "0", "gain", "-6"});
        set(format, 2, 0);
        const QMSoundData data = imported(path);
        ASSERT_EQ(data.length(), 8000) << format;
        float frames[10][2];
        data.read(frames, 4000, 10);
        for (int frame = 0; frame < 10; ++frame)
            EXPECT_NEAR(frames[frame][0], 0.501187 * std::sin(2 * M_PI * 400 * (4000 + frame) / 8000),
                        tolerance)
                << format;
    }
}

TEST(RawImport, ReadsCompressedSamples) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.aiff");
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=1:r=6400", "-ac", "2", "-c:a",
                        "adpcm_ima_qt", path});
    set(8, 2, QFileInfo(path).size() - 100 * 68, 6400);
    const QMSoundData data = imported(path);
    QByteArray samples(data.length() * 8, 0);
    data.read(samples.data(), 0, data.length());
    EXPECT_EQ(data.length(), 6400);
    EXPECT_EQ(samples, outputOf("ffmpeg", {"-v", "error", "-i", path, "-f", "f32le", "-"}));
}

TEST(RawImport, SkipsTheHeaderAndAnIncompleteFrame) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.raw");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(QByteArray(44, 'x') + QByteArray::fromHex("0000004000c000"));
    file.close();
    set(1, 1, 44, 100);
    const QMSoundData data = imported(path);
    EXPECT_EQ(data.quality().rate(), 100);
    ASSERT_EQ(data.length(), 3);
    float samples[3];
    data.read(samples, 0, 3);
    EXPECT_THAT(samples, testing::ElementsAre(0, 0.5, -0.5));
}

TEST(RawImport, RefusesWhatMakesNoSound) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.raw");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(QByteArray(100, 0));
    file.close();
    const auto isRefused = [&] { return !RawImport::readerFor(path).has_value(); };
    set(1, 1, 98);
    EXPECT_FALSE(isRefused());
    set(7, 1, 0);
    EXPECT_TRUE(isRefused()) << "the line in the menu";
    set(13, 1, 0);
    EXPECT_TRUE(isRefused());
    set(1, 1, 99);
    EXPECT_TRUE(isRefused()) << "nothing behind the header";
    set(1, 1, -1);
    EXPECT_TRUE(isRefused());
    set(1, 0, 0);
    EXPECT_TRUE(isRefused());
    set(1, 1, 0, 0);
    EXPECT_TRUE(isRefused());
}
