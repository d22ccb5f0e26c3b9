/*
 * Runs QMGenericFormat on a small plug-in whose files can be worked out by hand: a byte for the
 * sample size, the samples, and after saving also the settings. The reader goes through the
 * Decoder and the writer through the Encoder, both made by Plug. Because the Encoder appends the
 * settings it was given, the tests can read from the end of a file which bit depth and speed were
 * chosen. The tests also ask which losses the format reports before a save.
 */
#include "framework/formats/QMGenericFormat.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Gain.h"
#include "tests/support/Samples.h"

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using platform::Result;

namespace {

/// Reads a format with a byte for the number of bytes in a sample, followed by the samples of one channel.
class Decoder : public CSoundDecoder {
public:
    explicit Decoder(CFile &file) : _file(file) {}

    Result<QMSoundQuality> StartReadSound(QVariantMap &metadata) override {
        _file.ReadData(&_bytes, 1);
        // Also refuses the initial 0, with which ReadBlock would ask for no bytes at all.
        if (_bytes < 1 || _bytes > 4)
            return platform::errorWithText("No samples.");
        metadata["QMTitle"] = "Title";
        return QMSoundQuality(48000, _bytes, 1);
    }
    /// Returns small blocks, as codecs do.
    Result<Block> ReadBlock() override {
        // The span refers to a member, so the bytes are still there after the return. With three
        // bytes a sample, a block has 300 bytes.
        _piece = _file.ReadBytes(100 * _bytes);
        return std::as_bytes(std::span(_piece));
    }

private:
    CFile &_file;
    char _bytes = 0;
    QByteArray _piece;
};

/// Writes floats, followed by the settings.
class Encoder : public CSoundEncoder {
public:
    explicit Encoder(CFile &file) : _file(file) {}

    Result<> StartSaveSound(const QMSoundQuality &, const QVariantMap &metadata) override {
        // Kept until FinishSaveSound, because the settings must follow the samples.
        _settings = metadata["QMBitdepth"].toString() + ' ' + metadata["QMSpeed"].toString();
        _file.WriteData("\4", 1);
        return {};
    }
    Result<> SaveBlock(const float *samples, int64_t frames) override {
        // Four bytes a frame is right for one channel only, which is what the tests save.
        _file.WriteData(samples, frames * 4);
        return {};
    }
    Result<> FinishSaveSound() override {
        _file.WriteData(_settings.toLatin1().constData(), _settings.size());
        return {};
    }

private:
    CFile &_file;
    QString _settings;
};

class Plug : public CFilePlug {
public:
    // The values in `settings` are those used when neither the metadata nor the user's defaults
    // under `settingsKey` name others.
    std::vector<CFormatDescriptor> GetFormats() const override {
        return {{.name = "Plain",
                 .localName = "Plain",
                 .extensions = {"plain"},
                 .types = {},
                 .keepsArtwork = true,
                 .settings = {{"QMBitdepth", 16}, {"QMSpeed", 5}},
                 .settingsKey = "QMPlainSettings"}};
    }
    std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const override {
        return std::make_unique<Decoder>(file);
    }
    std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file, const CFormatDescriptor &) const override {
        return std::make_unique<Encoder>(file);
    }
};

class QMGenericFormatTest : public testing::Test {
protected:
    // Each call replaces the file at the same path, so the bytes returned are those of this save
    // alone.
    QByteArray saved(const std::shared_ptr<QMTrack> &track, const QVariantMap &metadata = {}) {
        EXPECT_TRUE(format.writer()->writeTracks({track}, path, metadata, *task));
        return platform::readFile(path).value();
    }

    // The order of these members counts: `format` is built from `plug`, and `path` from `folder`.
    const std::shared_ptr<Plug> plug = std::make_shared<Plug>();
    const QMGenericFormat format{plug, plug->GetFormats().front()};
    const QTemporaryDir folder;
    const QString path = folder.filePath("sound.plain");
    const std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
    QVariantMap metadata;
};

} // namespace

TEST_F(QMGenericFormatTest, ReadsWhatADecoderDelivers) {
    QByteArray bytes("\3");
    // The uneven steps reveal blocks in the wrong order: 300 bytes further on, the value is 700
    // higher, which is 188 in a single byte.
    for (int i = 0; i < 3 * 2'000'000; i++)
        bytes += char(i * 7 / 3);
    ASSERT_TRUE(platform::writeFile(path, bytes));
    const auto tracks = format.reader()->readSoundFromFile(path, metadata, *task);
    ASSERT_TRUE(tracks);
    const QMSoundData data = tracks->front()->sound()->data();
    EXPECT_EQ(data.quality(), QMSoundQuality(48000, 3, 1));
    ASSERT_EQ(data.length(), 2'000'000);
    QByteArray read(bytes.size() - 1, '\0');
    data.read(read.data(), 0, data.length());
    EXPECT_TRUE(read == bytes.mid(1));
    // The Decoder sets the title only. The bit depth comes from the quality it returned, three
    // bytes of 8 bits.
    EXPECT_EQ(metadata, (QVariantMap{{"QMTitle", "Title"}, {"QMBitdepth", 24}}));

    // Nothing resets the task afterwards, yet the last call below must still return the decoder's
    // own message.
    task->cancel();
    const auto cancelled = format.reader()->readSoundFromFile(path, metadata, *task);
    EXPECT_TRUE(!cancelled && cancelled.error().isCancelled());
    EXPECT_FALSE(format.reader()->readSoundFromFile(folder.path() + "/missing.plain", metadata, *task));
    // The first letter is read as the sample size. "t" is 116, far above 4.
    ASSERT_TRUE(platform::writeFile(path, "text"));
    EXPECT_EQ(format.reader()->readSoundFromFile(path, metadata, *task).error().text, "No samples.");
}

TEST_F(QMGenericFormatTest, GivesFloatsToAnEncoder) {
    const std::vector<float> floats = {0.5F, -1, 0.25F};
    // Three floats make the 12 bytes. "16 5" are the settings of the descriptor.
    const QByteArray expected = "\4" + QByteArray(reinterpret_cast<const char *>(floats.data()), 12) + "16 5";
    EXPECT_EQ(saved(trackOf(dataOf(floats))), expected);
    // Divided by 32768, these integers are exactly 0.5, -1 and 0.25, so the file must be the same
    // as for the floats.
    EXPECT_EQ(saved(trackOf(dataOf(std::vector<int16_t>{0x4000, -0x8000, 0x2000}))), expected);
}

TEST_F(QMGenericFormatTest, TakesSettingsFromTheMetadataThenFromTheUser) {
    const auto sound = trackOf(dataOf(std::vector<int16_t>{1}));
    // Sets only the bit depth. The speed must still come from the descriptor, so the results below
    // end in 5.
    platform::UserDefaults::standard().setValue("QMPlainSettings", QVariantMap{{"QMBitdepth", 24}});
    EXPECT_TRUE(saved(sound).endsWith("16 5")) << "the sound has no more bits";
    EXPECT_TRUE(saved(trackOf(dataOf(std::vector<float>{1}))).endsWith("24 5"));
    // Metadata win over the user's choice, and here 20 bits are kept although the sound has 16.
    EXPECT_TRUE(saved(sound, {{"QMBitdepth", 20}, {"QMSpeed", 3}}).endsWith("20 3"));
    // The defaults are shared by the whole program. A value left here would change the "16 5" that
    // another test expects.
    platform::UserDefaults::standard().setValue("QMPlainSettings", {});
}

TEST_F(QMGenericFormatTest, SaysWhatItCannotKeep) {
    const auto track = trackOf(dataOf(std::vector<int16_t>{1}));
    const auto markers = [](const QMMarkerList::Markers &markers) {
        return platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    };
    // Neither artwork, which the descriptor claims to keep, nor a list without markers counts as a
    // loss.
    EXPECT_EQ(format.unfaithfulReasons({track}, {{"QMArtwork", QImage()}, {"QMMarkerList", markers({})}}),
              QStringList());
    // The same track given twice counts as two. The reasons are compared in order, tracks before
    // markers.
    EXPECT_EQ(format.unfaithfulReasons({track, track}, {{"QMMarkerList", markers({{"Here", 1, 0}})}}),
              QStringList({"All tracks will be mixed into one.", "Markers will be lost."}));
    // Set only now, since the expectations above must not contain the reason for effects.
    track->setEffects({std::make_shared<Gain>(1)});
    EXPECT_EQ(format.unfaithfulReasons({track}, {}),
              QStringList("The effects of a track will become part of the sound."));
}
