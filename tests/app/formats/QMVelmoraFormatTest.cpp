/*
 * Writes documents with QMVelmoraFormat, reads them back and checks the files against what other
 * programs write and expect. Tracks pass through save() into one file of a temporary folder, and
 * open() returns them from there and puts the metadata of the document into the member read.
 * Python scripts make or take apart the same nested chunks, so that a mistake shared by reader and
 * writer still shows. Other tests damage the file, edit a track during the save or limit the file
 * size. The steps of a test depend on their order, since each save() replaces the file of the one
 * before.
 */
#include "app/formats/QMVelmoraFormat.h"

#include "framework/formats/Artwork.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMVolumeList.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Gain.h"
#include "tests/support/Judge.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>

using platform::Result;

using Tracks = QMSoundFormat::Tracks;

namespace {

/// Returns a sound whose samples count up, in steps of 16 bits.
std::shared_ptr<QMSound> ramp(int64_t frames, int channels = 1) {
    std::vector<float> samples;
    // The steps of 1/32768 fit into 16 bits exactly, so the samples survive being stored that way.
    // Counting starts again at 30000, which keeps them below 1. With two channels the first frame
    // is 0 and 1, the second 2 and 3.
    for (int64_t i = 0; i < frames * channels; i++)
        samples.push_back(float(i % 30000) / 32768);
    return QMSound::soundWithData(QMSoundData::store({48000, 4, channels}, samples.data(), frames));
}

std::vector<float> samplesOf(const QMTrack &track) {
    // The channels are interleaved, so the buffer needs a place for each channel of each frame.
    std::vector<float> samples(size_t(track.sound()->length() * track.sound()->quality().channels()));
    track.sound()->readData(samples.data(), 0, track.sound()->length());
    return samples;
}

// Takes the points out of the envelopes, as comparing the envelopes themselves would compare
// pointers.
std::vector<QMVolumeList::Points> pointsOf(const QMTrack &track) {
    std::vector<QMVolumeList::Points> points;
    for (const auto &envelope : track.envelopes())
        points.push_back(envelope->volumes());
    return points;
}

/// Python functions that make archives and chunks as other programs do.
const QString ArchiveMaker = R"(
import plistlib, struct, sys
from plistlib import UID
def archive(*objects):
    return plistlib.dumps({'$version': 100000, '$archiver': 'NSKeyedArchiver', '$top': {'root': UID(1)},
                           '$objects': ['$null', *objects]}, fmt=plistlib.FMT_BINARY)
def named(name): return {'$classname': name, '$classes': [name, 'NSObject']}
def chunk(name, data):
    return name + struct.pack('>q', len(data)) + data + b'\0' * (len(data) % 2)
)";

// Each test gets a folder of its own, while save() and open() share a single path in it. The task
// is a member that a test can exchange, to follow or disturb a save.
class QMVelmoraFormatTest : public testing::Test {
protected:
    /// Files hold no frames for crossfades without smart edits.
    QMVelmoraFormatTest() { platform::UserDefaults::standard().setValue("QMSmartEdit", false); }

    Result<> save(const Tracks &tracks, const QVariantMap &metadata = {}) {
        return QMVelmoraFormat().writer()->writeTracks(tracks, path, metadata, *task);
    }
    Result<Tracks> open() { return QMVelmoraFormat().reader()->readSoundFromFile(path, read, *task); }

    QTemporaryDir folder;
    // Must stay below folder, since members are made in the order of their declaration.
    const QString path = folder.filePath("Lied.velm");
    std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
    QVariantMap read; ///< the metadata of the opened file
};

/// Two tracks, one of them with three clips, and all that a document can store besides.
struct Document {
    Document() {
        const auto clips = QMTrack::trackForSound(ramp(10'000, 2));
        // Works from the back, so that front() is the gap just made: the one at 6000 gets 600
        // frames, then the one at 3000 gets 300. The other way round, the second step would resize
        // the first gap again.
        for (const int64_t place : {6000, 3000}) {
            clips->sound()->setSelection({place, place});
            clips->splitClip();
            clips->resizeGap(clips->gaps().front(), place / 10);
        }
        clips->setName("Γιώργος");
        clips->volumes()->addVolume({1000, 0.5F});
        clips->pannings()->addVolume({2000, -0.25F});
        // Samples beyond 1 can't be stored as integers, so this track needs floats even though the
        // document asks for 16 bits.
        const std::vector<float> tooLoud(777, -2.5F);
        const auto late = QMTrack::trackForSound(
            QMSound::soundWithData(QMSoundData::store({48000, 4, 1}, tooLoud.data(), 777)));
        // A negative offset shows whether the sign survives.
        late->setOffset(-12'345);
        late->metadata()->setValue("mute", true);
        tracks = {clips, late};

        QImage artwork(30, 20, QImage::Format_RGB32);
        artwork.fill(Qt::red);
        // One pixel away from the middle tells whether the picture comes back mirrored, turned or
        // with its colours exchanged.
        artwork.setPixelColor(3, 4, Qt::blue);
        metadata = {{"QMTitle", "さくら 🌸"},
                    {"QMArtist", "Μίκης"},
                    {"QMTrack", 7},
                    {"QMArtwork", artwork},
                    {"QMBitdepth", 16}}; // enough for the first track, not for the floats of the second
        // The second position doesn't fit into 32 bits.
        markers = {{"Ώρα 🎬", 123, 2}, {"サビ", qint64(1) << 40, 5}};
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    }
    Tracks tracks;
    QVariantMap metadata;
    QMMarkerList::Markers markers;
};

} // namespace

TEST_F(QMVelmoraFormatTest, KeepsAllThatADocumentHolds) {
    const Document document;
    ASSERT_TRUE(save(document.tracks, document.metadata));
    const Result<Tracks> opened = open();
    ASSERT_TRUE(opened) << opened.error().text.toStdString();
    ASSERT_EQ(opened->size(), 2U);
    for (size_t i = 0; i < 2; i++) {
        const QMTrack &before = *document.tracks[i], &after = *(*opened)[i];
        // Holds for the first track too, although the file has it in 16 bits: the reader gives
        // floats of four bytes in both cases.
        EXPECT_EQ(after.sound()->quality(), before.sound()->quality());
        EXPECT_EQ(samplesOf(after), samplesOf(before));
        EXPECT_EQ(after.gaps(), before.gaps());
        EXPECT_EQ(pointsOf(after), pointsOf(before));
        EXPECT_EQ(after.offset(), before.offset());
        EXPECT_EQ(after.name(), before.name());
        EXPECT_EQ(after.metadata()->value("mute"), before.metadata()->value("mute"));
    }
    // Makes sure that the comparison above wasn't one of two empty lists.
    EXPECT_EQ((*opened)[0]->gaps().size(), 2U);
    EXPECT_EQ(read["QMTitle"], "さくら 🌸");
    EXPECT_EQ(read["QMArtist"], "Μίκης");
    EXPECT_EQ(read["QMTrack"], 7);
    // The picture may come back in another pixel format, and images of different formats could
    // differ without a visible difference.
    EXPECT_EQ(read["QMArtwork"].value<QImage>().convertToFormat(QImage::Format_RGB32),
              document.metadata["QMArtwork"].value<QImage>());
    EXPECT_EQ(platform::archivedObject<QMMarkerList>(read["QMMarkerList"])->markers(), document.markers);
}

TEST_F(QMVelmoraFormatTest, KeepsTheFileOfTheCoverForExports) {
    Document document;
    QBuffer jpeg;
    document.metadata["QMArtwork"].value<QImage>().save(&jpeg, "JPEG");
    // The picture now carries the file it came from. Encoding it again on the way could give other
    // bytes, which the last comparison would show.
    document.metadata["QMArtwork"] = artworkFromFile(jpeg.data());
    ASSERT_TRUE(save(document.tracks, document.metadata));
    ASSERT_TRUE(open());
    EXPECT_EQ(fileOfArtwork(read["QMArtwork"].value<QImage>()), jpeg.data());
}

TEST_F(QMVelmoraFormatTest, IsWrittenAsOtherProgramsExpectIt) {
    const Document document;
    ASSERT_TRUE(save(document.tracks, document.metadata));
    // A chunk has a header of 12 bytes, four letters and a big-endian size of 64 bits, and a zero
    // byte after odd content. The script checks names and order, then the values: the first track
    // has 2 bytes for each sample, the second 4. Its data is 10000 * 4 bytes long, so the frames
    // of the gaps are left out, as gapc tells. The samples are little-endian; at byte 8 stand the
    // numbers 4 to 7.
    outputOf("python3", {"-c", R"(
import plistlib, struct, sys
def chunks(data):
    found, at = [], 0
    while at < len(data):
        name, size = struct.unpack_from('>4sq', data, at)
        assert 0 <= size <= len(data) - at - 12
        found.append((name.decode(), data[at + 12:at + 12 + size]))
        at += 12 + size + size % 2
    return found
def names(data):
    archive = plistlib.loads(data)
    assert archive['$archiver'] == 'NSKeyedArchiver'
    return {object['$classname'] for object in archive['$objects'] if type(object) is dict and '$classname' in object}
(outer, data), = chunks(open(sys.argv[1], 'rb').read())
clips, late, metadata = chunks(data)
assert (outer, clips[0], late[0], metadata[0]) == ('velm', 'trck', 'trck', 'mdat')
assert names(metadata[1]) >= {'NSMutableDictionary', 'QMMarkerList', 'QMMarker', 'NSImage', 'NSBitmapImageRep'}
parts = chunks(clips[1])
assert [name for name, _ in parts] == ['form', 'offs', 'endn', 'effs', 'vols', 'envs', 'mdat', 'gapc', 'data']
parts = dict(parts)
assert struct.unpack('>fhh', parts['form']) == (48000, 2, 2)
assert names(parts['vols']) >= {'QMVolumeList', 'QMVolume'} and names(parts['effs']) == {'NSMutableArray'}
assert parts['gapc'] == b'\0\1' and len(parts['data']) == 10000 * 4, len(parts['data'])
assert struct.unpack_from('<4h', parts['data'], 8) == (4, 5, 6, 7)
late = dict(chunks(late[1]))
assert struct.unpack('>q', late['offs']) == (-12345,) and struct.unpack('>fhh', late['form']) == (48000, 1, 4)
)",
                         path});
}

TEST_F(QMVelmoraFormatTest, OpensWhatOlderEditionsWrote) {
    // The file has big-endian samples of 24 bits, volumes in place of envelopes, a gap whose frames are left
    // out, and an open end.
    outputOf("python3", {"-c", ArchiveMaker + R"(
volumes = archive({'$class': UID(2), 'QMVolumeArray': UID(3)}, named('QMVolumeList'),
                  {'$class': UID(4), 'NS.objects': [UID(5)]}, named('NSArray'),
                  {'$class': UID(6), 'QMPos': 1, 'QMVolume': 0.5}, named('QMVolume'))
gaps = archive({'$class': UID(2), 'NS.keys': [UID(3)], 'NS.objects': [UID(4)]}, named('NSDictionary'), 'QMGapsList',
               {'$class': UID(5), 'NS.objects': [UID(6)]}, named('NSArray'),
               {'$class': UID(2), 'NS.keys': [UID(7), UID(8)], 'NS.objects': [UID(9), UID(10)]}, 'pos', 'length', 2, 3)
track = (chunk(b'data', bytes.fromhex('400000 c00000 200000')) + chunk(b'form', struct.pack('>fhh', 22050, 1, 3)) +
         chunk(b'endn', b'\0\0\0\0') + chunk(b'gapc', b'\0\1') + chunk(b'mdat', gaps) + chunk(b'vols', volumes))
open(sys.argv[1], 'wb').write(b'velm' + b'\xff' * 8 + chunk(b'trck', track)))",
                         path});
    // The data stands before the form in this track, so the samples can't be understood until a
    // later chunk has been read.
    const Result<Tracks> opened = open();
    ASSERT_TRUE(opened) << opened.error().text.toStdString();
    ASSERT_EQ(opened->size(), 1U);
    const QMTrack &track = *opened->front();
    EXPECT_EQ(track.sound()->quality(), QMSoundQuality(22050, 4, 1));
    // In 24 bits, 0x400000 is half of full scale, 0xC00000 is minus a half and 0x200000 a quarter.
    // The gap at 2 puts three silent frames before the last sample.
    EXPECT_EQ(samplesOf(track), (std::vector<float>{0.5F, -0.5F, 0, 0, 0, 0.25F}));
    EXPECT_EQ(track.gaps(), (std::vector<QMGap>{{2, 3}}));
    EXPECT_EQ(track.volumes()->volumeAt(1), 0.5F);
    // The file gives no volume for the track as a whole, so full volume is expected.
    EXPECT_EQ(track.metadata()->value("volume"), 1.0);
}

TEST_F(QMVelmoraFormatTest, KeepsWhatOnlyOtherEditionsKnow) {
    outputOf("python3", {"-c", ArchiveMaker + R"(
facts = archive({'$class': UID(2), 'NS.keys': [UID(3), UID(4)], 'NS.objects': [UID(5), UID(6)]},
                named('NSDictionary'), 'QMTitle', 'where', 'Song', {'$class': UID(7), 'NS.relative': UID(8)},
                named('NSURL'), 'http://song')
track = (chunk(b'form', struct.pack('>fhh', 22050, 1, 2)) + chunk(b'grid', b'odd') + chunk(b'mdat', facts) +
         chunk(b'data', b'12345678'))
open(sys.argv[1], 'wb').write(chunk(b'velm', chunk(b'trck', track) + chunk(b'tune', b'440') + chunk(b'mdat', facts))))",
                         path});
    // The first round opens the file of the script, the second one that this writer has made. A
    // chunk that is lost, or added twice, on the way through the reader shows in one of them.
    for (int generation = 0; generation < 2; generation++) {
        const Result<Tracks> opened = open();
        ASSERT_TRUE(opened) << opened.error().text.toStdString();
        EXPECT_EQ(read["QMTitle"], "Song");
        EXPECT_EQ(opened->front()->metadata()->value("QMTitle"), "Song");
        ASSERT_TRUE(save(*opened, read));
        const QByteArray saved = platform::readFile(path).value();
        for (const char *kept : {"grid", "odd", "tune", "440"})
            EXPECT_EQ(saved.count(kept), 1) << kept;
        // Once in the metadata of the track and once in that of the document.
        EXPECT_EQ(saved.count("http://song"), 2);
    }
}

/// A file of a stranger could name any film of the user, whose picture would then get into the next film that
/// is saved.
TEST_F(QMVelmoraFormatTest, NamesNoFilm) {
    outputOf("python3", {"-c", ArchiveMaker + R"(
facts = archive({'$class': UID(2), 'NS.keys': [UID(3), UID(4)], 'NS.objects': [UID(5), UID(6)]},
                named('NSDictionary'), 'QMTitle', 'QMQuickTimeMovie', 'Song', '/home/holiday.mp4')
open(sys.argv[1], 'wb').write(chunk(b'velm', chunk(b'mdat', facts))))",
                         path});
    ASSERT_TRUE(open());
    // The rest of the dictionary is still read; just the path of the film is dropped.
    EXPECT_EQ(read["QMTitle"], "Song");
    EXPECT_FALSE(read.contains("QMQuickTimeMovie"));
}

TEST_F(QMVelmoraFormatTest, NeedsNoRoomForSilence) {
    const QMSoundData before = ramp(100'000)->data(),
                      silence = QMSoundData::silence(before.quality(), 4'000'000);
    // The silence lies between two ramps, so sound has to be found again at the right place behind
    // it.
    const QMSoundData data = before.joined(silence).joined(before);
    ASSERT_TRUE(save({QMTrack::trackForSound(QMSound::soundWithData(data))}));
    struct stat file = {};
    ASSERT_EQ(stat(QFile::encodeName(path), &file), 0);
    // The file has its full length, 4.2 million frames of four bytes, but takes far less of the
    // disk: the silence is a hole. The blocks of stat() have 512 bytes.
    EXPECT_GT(file.st_size, 16'000'000);
    EXPECT_LT(file.st_blocks * 512, 10'000'000);
    const Tracks opened = open().value();
    EXPECT_EQ(samplesOf(*opened[0]), samplesOf(*QMTrack::trackForSound(QMSound::soundWithData(data))));
}

/// Returns the name, maker, settings and bypass of each effect of a track.
static std::vector<std::tuple<QString, QString, QVariantMap, bool>> rackOf(const QMTrack &track) {
    std::vector<std::tuple<QString, QString, QVariantMap, bool>> rack;
    for (const auto &unit : track.effects())
        rack.emplace_back(unit->name(), unit->manufacturer(), unit->settings(), unit->bypass());
    return rack;
}

TEST_F(QMVelmoraFormatTest, KeepsEffectsThatAreNotInstalled) {
    const QByteArray archive = outputOf("python3", {"-c", ArchiveMaker + R"(
sys.stdout.buffer.write(archive(
    {'$class': UID(2), 'NS.objects': [UID(3), UID(12), UID(15)]}, named('NSMutableArray'),
    {'$class': UID(4), 'QMIdentifier': UID(5), 'QMAUName': UID(6), 'QMSettings': UID(7), 'QMBypass': True,
     'QMFormat': b'some format'}, named('QMAUWrapper'), 'My-Comp-The-Maker', 'My-Comp',
    {'$class': UID(8), 'NS.keys': [UID(9), UID(10)], 'NS.objects': [UID(11), UID(16)]}, named('NSDictionary'),
    'params', 'version', b'\0\1 state',
    {'$class': UID(13), 'QMIdentifier': UID(14), 'QMSettings': UID(0)}, named('QMAUv3Wrapper'), 'Echo-QM-Maker',
    {'$class': UID(4)}, 2.5)))"});
    const auto track = QMTrack::trackForSound(ramp(10));
    // Sets up the track as if it came from a file: the archive as it was, and the effects made
    // from it.
    track->metadata()->setValue(QMVelmoraFormat::KeptEffects, archive);
    track->setEffects(QMVelmoraFormat::effectsFromArchive(archive));
    // The length is given because the first byte is 0, which would end the text at once.
    const QVariantMap state = {{"params", QByteArray("\0\1 state", 8)}, {"version", 2.5}};
    // The identifier "My-Comp-The-Maker" has too many hyphens to be split by itself, but the
    // stored name "My-Comp" tells where the maker begins. "Echo-QM-Maker" has no stored name and
    // is split at its first hyphen, without the "QM-". The third effect has nothing to go by. Its
    // order follows the archive.
    const std::vector<std::tuple<QString, QString, QVariantMap, bool>> rack = {
        {"My-Comp", "The-Maker", state, true},
        {"Echo", "Maker", {}, false},
        {"Unknown Effect", "", {}, false}};
    EXPECT_EQ(rackOf(*track), rack);

    ASSERT_TRUE(save({track}));
    const auto opened = open().value()[0];
    EXPECT_EQ(rackOf(*opened), rack);
    ASSERT_TRUE(save({opened}));
    // As the rack hasn't changed, the same bytes must be in the file even after a second save.
    EXPECT_EQ(platform::readFile(path).value().count(archive), 1) << "to the byte";

    // Now the kept archive no longer fits the rack, so the new order and the missing third effect
    // must win over it.
    opened->setEffects({opened->effects()[1], opened->effects()[0]});
    ASSERT_TRUE(save({opened}));
    EXPECT_EQ(rackOf(*open().value()[0]), std::vector({rack[1], rack[0]}));
    // An empty rack must stay empty, and not bring the kept archive back.
    opened->setEffects({});
    ASSERT_TRUE(save({opened}));
    EXPECT_EQ(rackOf(*open().value()[0]).size(), 0U);
}

TEST_F(QMVelmoraFormatTest, MakesTheEffectsThatAreInstalled) {
    // The manager is shared, so this maker stays for the rest of the process. It answers to one
    // name and returns null for others.
    QMEffectUnitManager::sharedInstance().addMaker(
        [](const QString &name, const QString &, const QVariantMap &) {
            // The maker gives a gain of 1 and ignores the settings, so the 0.3 compared at the end
            // can only come from the file.
            return name == "Gain" ? std::make_shared<Gain>(1) : nullptr;
        });
    const auto track = QMTrack::trackForSound(ramp(10));
    track->setEffects({std::make_shared<Gain>(0.3F)});
    ASSERT_TRUE(save({track}));
    const auto effects = open().value()[0]->effects();
    ASSERT_EQ(effects.size(), 1U);
    EXPECT_TRUE(effects[0]->isInstalled());
    EXPECT_EQ(effects[0]->settings(), track->effects()[0]->settings());
}

TEST_F(QMVelmoraFormatTest, KeepsARackThatItCannotRead) {
    const QByteArray rack = "a rack of another edition";
    const auto track = QMTrack::trackForSound(ramp(10));
    track->metadata()->setValue(QMVelmoraFormat::KeptEffects, rack);
    // Bytes that are no archive still give an effect in the rack, which the test moves below.
    track->setEffects(QMVelmoraFormat::effectsFromArchive(rack));
    ASSERT_TRUE(save({track}));
    const auto opened = open().value()[0];
    // The rack has changed, yet the bytes nobody could read must be written once more, next to the
    // new effect.
    opened->setEffects({std::make_shared<Gain>(1), opened->effects()[0]});
    ASSERT_TRUE(save({opened}));
    EXPECT_EQ(platform::readFile(path).value().count(rack), 1);
}

TEST_F(QMVelmoraFormatTest, GivesAnErrorOrWhatADamagedFileHolds) {
    Document document;
    document.tracks = {QMTrack::trackForSound(ramp(40))};
    document.tracks[0]->metadata()->setValue("QMGapsList",
                                             QVariantList{QVariantMap{{"pos", 10}, {"length", 5}}});
    document.metadata.remove("QMArtwork");
    ASSERT_TRUE(save(document.tracks, document.metadata));
    const QByteArray whole = platform::readFile(path).value();
    // For each 61st byte the file is tried twice: cut off before that byte, and whole with all
    // bits of the byte inverted. The first cut leaves an empty file.
    for (qsizetype i = 0; i < whole.size(); i += 61) {
        QByteArray damaged = whole;
        damaged[i] = char(~damaged[i]);
        for (const QByteArray &content : {whole.first(i), damaged}) {
            ASSERT_TRUE(platform::writeFile(path, content));
            const Result<Tracks> opened = open();
            // Either answer will do, an error or what could be read, but damage must not make more
            // tracks than the one that was saved.
            ASSERT_TRUE(!opened || opened->size() <= 1) << i;
        }
    }
}

TEST_F(QMVelmoraFormatTest, BelievesNoGapOrOffsetThatCannotBe) {
    const auto gap = [](int64_t position, int64_t length) {
        return QVariantMap{{"pos", qlonglong(position)}, {"length", qlonglong(length)}};
    };
    const QVariantList possible = {gap(10, 5)};
    // Three kinds of wrong lists: no list at all, a list with a text in it, and one with gaps that
    // can't be. There, 12 lies inside the gap from 10 to 15, the next is far too long, -3 lies
    // before the sound and 99 behind its 40 frames. Just the gap at 10 may remain.
    for (const QVariant &gaps : {QVariant("text"), QVariant(QVariantList{"text", gap(10, 5)}),
                                 QVariant(QVariantList{gap(10, 5), gap(12, 1), gap(20, int64_t(1) << 46),
                                                       gap(-3, 1), gap(99, 1)})}) {
        const auto track = QMTrack::trackForSound(ramp(40));
        track->metadata()->setValue("QMGapsList", gaps);
        // Too far away to be believed, so the reader is expected to give 0 instead.
        track->setOffset(int64_t(1) << 56);
        ASSERT_TRUE(save({track}, {{"QMVelmoraProSettings", QVariantMap{{"compatible", true}}}}));
        QByteArray content = platform::readFile(path).value();
        // The second pass changes one chunk into another of the same size, four bytes, so the
        // sizes around it stay right. If the bytes weren't found, the 45 frames expected for the
        // lists would be missing.
        for (const bool leftOut : {false, true}) {
            // Marks the gap as one whose frames aren't among the samples.
            if (leftOut)
                content.replace("endn" + QByteArray("\0\0\0\0\0\0\0\4\0\0\0\1", 12),
                                "gapc" + QByteArray("\0\0\0\0\0\0\0\4\0\1\0\0", 12));
            ASSERT_TRUE(platform::writeFile(path, content));
            const Result<Tracks> opened = open();
            ASSERT_TRUE(opened) << opened.error().text.toStdString();
            const QMTrack &read = *opened->front();
            const bool hasGap = gaps.typeId() == QMetaType::QVariantList;
            // Where the frames of the gap are left out, the reader adds them: 40 + 5. Otherwise
            // the gap lies within the 40 frames.
            EXPECT_EQ(read.sound()->length(), leftOut && hasGap ? 45 : 40);
            EXPECT_EQ(read.metadata()->value("QMGapsList"), hasGap ? possible : QVariantList());
            EXPECT_EQ(read.offset(), 0);
            // What was read must be fit to be saved again. This replaces the file, which is why
            // each pass writes its content first.
            EXPECT_TRUE(save(*opened));
        }
    }
    // Four letters without a size are no chunk.
    ASSERT_TRUE(platform::writeFile(path, "velm"));
    EXPECT_FALSE(open());
}

TEST_F(QMVelmoraFormatTest, ShowsTheDocumentAsItWasWhenTheSaveBegan) {
    /// Cuts the track each time that the writer tells of its progress.
    struct Editing : QMTaskController {
        bool progressTask(double) override {
            // Puts empty data in place of the first 1000 frames, so the sound gets shorter and all
            // later samples move. A writer that read the live track would store a mixture.
            track->sound()->replace({0, 1000}, QMSoundData(track->sound()->quality()));
            track->volumes()->addVolume({track->sound()->length() / 2, 0});
            // With false the save goes on to its end.
            return false;
        }
        std::shared_ptr<QMTrack> track = QMTrack::trackForSound(ramp(3'000'000));
    };
    const auto editing = std::make_shared<Editing>();
    // save() hands the member task to the writer, so its progress now runs the edits.
    task = editing;
    // Copied before the save, because the track itself will have changed afterwards.
    const std::vector<float> before = samplesOf(*editing->track);
    const std::vector<QMVolumeList::Points> points = pointsOf(*editing->track);
    ASSERT_TRUE(save({editing->track}));
    // Shows that edits did happen during the save; without them the comparisons below would prove
    // nothing.
    EXPECT_LT(editing->track->sound()->length(), 3'000'000);
    // Opening must not run the edits as well.
    task = QMTaskController::taskWithName("Files");
    const Tracks opened = open().value();
    EXPECT_EQ(samplesOf(*opened[0]), before);
    EXPECT_EQ(pointsOf(*opened[0]), points);
}

TEST_F(QMVelmoraFormatTest, LeavesTheOldDocumentAloneWhenTheNewOneDoesNotFit) {
    ASSERT_TRUE(save({QMTrack::trackForSound(ramp(10))}));
    const QByteArray before = platform::readFile(path).value();

    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The hard limit stays as it is, so that the old limit can be set again afterwards.
    const rlimit little = {1 << 20, limit.rlim_max};
    // Without this the signal would end the process at the limit. Ignored, it lets the write fail
    // with EFBIG.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
    const Result<> saved = save({QMTrack::trackForSound(ramp(1'000'000))});
    // Comes before the assertions, since one that fails leaves the function, and the limit would
    // then hold for later tests.
    setrlimit(RLIMIT_FSIZE, &limit);

    ASSERT_FALSE(saved);
    EXPECT_EQ(saved.error().code, EFBIG);
    EXPECT_EQ(platform::readFile(path).value(), before);
    // Hidden files are listed too, so a half-written file left beside the document would show.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("Lied.velm"));
}
