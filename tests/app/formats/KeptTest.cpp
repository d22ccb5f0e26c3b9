/// What must stay as it was when a file of any kind is opened, changed and saved.

#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/system/Files.h"
#include "tests/app/document/Editing.h"
#include "tests/app/formats/FormatTest.h"
#include "tests/support/ComesTrue.h"

#include <QCryptographicHash>
#include <QRegularExpression>
#include <QtEndian>

namespace {

/// The options with which ffmpeg makes a kind of file. Another kind needs only another row.
struct Kind {
    const char *extension;
    QStringList encoding;
};
const Kind Kinds[] = {
    {"wav", {"-c:a", "pcm_s16le"}},
    {"wav", {"-c:a", "pcm_s24le", "-ac", "6"}},
    {"wav", {"-c:a", "pcm_f32le", "-rf64", "always"}},
    {"aiff", {"-c:a", "pcm_s16be", "-write_id3v2", "1"}},
    {"aiff", {"-c:a", "pcm_s24be", "-ac", "1"}},
    {"flac", {"-sample_fmt", "s16", "-ac", "6"}},
    {"ogg", {"-c:a", "libvorbis"}},
    {"opus", {"-c:a", "libopus"}},
    {"mp3", {"-b:a", "192k"}},
    {"m4a", {"-c:a", "aac", "-b:a", "192k"}},
    {"m4a", {"-c:a", "alac", "-sample_fmt", "s32p"}},
    {"m4b", {"-c:a", "aac", "-brand", "M4B "}},
    {"mp4", {"-c:a", "aac", "-ac", "1"}},
    {"mov", {"-c:a", "pcm_s24le"}},
    {"mov", {"-c:a", "alac", "-sample_fmt", "s16p"}},
    {"3gp", {"-c:a", "aac"}},
    {"caf", {"-c:a", "pcm_s24le"}},
    {"caf", {"-c:a", "alac", "-sample_fmt", "s16p"}},
    {"aac", {"-c:a", "aac", "-write_id3v2", "1"}},
    {"wma", {"-c:a", "wmav1"}},
    {"au", {"-c:a", "pcm_s16be"}},
};

class KeptFile : public testing::Test {
protected:
    explicit KeptFile(const QString &extension = "wav") : path(folder.filePath("sound." + extension)) {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
    }
    ~KeptFile() override { closeAll(); }

    void make(const QStringList &encoding) const {
        outputOf("ffmpeg", QStringList{"-v", "error", "-y", "-f", "lavfi", "-i",
                                       "anoisesrc=d=1:a=0.4:r=48000:seed=1", "-metadata", "title=Old",
                                       "-metadata", "artist=Someone", "-metadata", "genre=Noise"} +
                               encoding + QStringList{path});
    }

    /// Runs a statement of Python on the file, opened with mutagen, and saves it.
    void mend(const QString &change) const {
        outputOf("/usr/bin/python3", {"-c",
                                      "import mutagen, mutagen.id3, sys\nfile = mutagen.File(sys.argv[1])\n" +
                                          change + "\nfile.save()",
                                      path});
    }

    std::shared_ptr<QMSoundDocument> open() const {
        const auto document = QMSoundDocument::openFile(path);
        EXPECT_TRUE(comesTrue([&] { return document->isReady(); }));
        return document;
    }
    // Nothing is lost, so no question appears.
    static void save(QMSoundDocument &document) {
        EXPECT_TRUE(perform(document, "saveDocument:"));
        EXPECT_TRUE(comesTrue([&] { return !document.isSaving(); }));
        EXPECT_FALSE(document.isEdited());
    }
    static void changeTitle(QMSoundDocument &document) {
        QVariantMap metadata = document.metadata();
        metadata["QMTitle"] = "New";
        document.setUndoMetadata(metadata);
        save(document);
    }
    static void cut(QMSoundDocument &document, int64_t from, int64_t to) {
        document.currentTrack()->sound()->setSelection({from, to});
        perform(document, "clear:");
        save(document);
    }
    /// Returns the entries that another program reads in the file, such as "title=old". They are in small
    /// letters, since programs differ in that.
    std::vector<std::string> said(const QString &entries) const {
        std::vector<std::string> lines;
        const QByteArray text = outputOf("ffprobe", {"-v", "error", "-show_entries", entries, path});
        for (const QByteArray &line : text.toLower().replace("tag:", "").split('\n'))
            if (line.contains('='))
                lines.push_back(line.toStdString());
        return lines;
    }
    /// Returns all tags but that of the encoder, which may have changed.
    std::vector<std::string> tags() const {
        std::vector<std::string> tags = said("format_tags:stream_tags");
        std::erase_if(tags, [](const std::string &tag) { return tag.starts_with("encoder="); });
        return tags;
    }

    const QTemporaryDir folder;
    QString path;
};

struct Kept : KeptFile, testing::WithParamInterface<Kind> {
    Kept() : KeptFile(GetParam().extension) { make(GetParam().encoding); }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Files, Kept, testing::ValuesIn(Kinds), [](const auto &info) {
    return (info.param.extension + info.param.encoding.join('_').remove(QRegularExpression("\\W")))
        .toStdString();
});

TEST_P(Kept, AllButTheTitleStays) {
    const QByteArray sound = packetsOf(path);
    std::vector<std::string> expected = tags();
    changeTitle(*open());
    EXPECT_EQ(packetsOf(path), sound);
    std::ranges::replace(expected, "title=old", "title=new");
    EXPECT_THAT(tags(), testing::IsSupersetOf(expected));
}

TEST_P(Kept, AnEditChangesNoSettings) {
    const QString settings = "stream=codec_name,sample_rate,channels,bits_per_sample";
    const std::vector<std::string> before = said(settings), tagsBefore = tags();
    cut(*open(), 1000, 2000);
    EXPECT_EQ(said(settings), before);
    EXPECT_THAT(tags(), testing::IsSupersetOf(tagsBefore));
}

TEST_P(Kept, TheNameSaysNothing) {
    const auto soundOf = [](const QString &file) -> QByteArray {
        const auto format = QMSoundFormatManager::sharedInstance().formatForFile(file);
        if (!format)
            return {};
        QVariantMap metadata;
        QCryptographicHash sum(QCryptographicHash::Md5);
        const auto tracks =
            format->reader()->readSoundFromFile(file, metadata, *QMTaskController::taskWithName("Open"));
        for (const auto &track : tracks ? *tracks : QMSoundFormat::Tracks())
            sum.addData(floatsOf(*track));
        return sum.result();
    };
    const QByteArray sound = soundOf(path), content = *platform::readFile(path);
    const char *other = path.endsWith(".wav") ? "sound.mp3" : "sound.wav";
    for (const char *name : {"sound", "sound.unknown", other}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(platform::writeFile(folder.filePath(name), content));
        EXPECT_EQ(soundOf(folder.filePath(name)), sound);
    }
}

static QByteArray chunk(const char *id, const QByteArray &content, bool bigEndian) {
    const auto size = quint32(content.size());
    QByteArray chunk(8, Qt::Uninitialized);
    std::copy_n(id, 4, chunk.begin());
    bigEndian ? qToBigEndian(size, chunk.data() + 4) : qToLittleEndian(size, chunk.data() + 4);
    return chunk + content + QByteArray(size % 2, '\0');
}

TEST_F(KeptFile, ChunksOfOtherProgramsStay) {
    const QByteArray wave[] = {chunk("iXML", "<BWFXML></BWFXML>", false), chunk("Some", "odd", false)};
    const QByteArray waveList = chunk("LIST", "INFO" + chunk("IENG", "An engineer", false), false);
    const QByteArray loops = chunk("smpl", QByteArray(36, 0), false);
    const QByteArray marks = chunk("cue ",
                                   QByteArray::fromHex("01000000070000000a000000") + "data" +
                                       QByteArray(8, 0) + QByteArray::fromHex("0a000000"),
                                   false);
    const QByteArray notes =
        chunk("LIST", "adtl" + chunk("note", QByteArray::fromHex("07000000") + "Listen", false), false);
    const QByteArray aiff[] = {chunk("APPL", "Some data", true), chunk("SAXL", "odd", true)};
    const QByteArray instrument = chunk("INST", QByteArray(20, 1), true);
    const struct {
        const char *extension, *samples;
        std::vector<QByteArray> always, untilAnEdit;
    } cases[] = {{"wav", "data", {wave[0], wave[1], waveList.mid(12)}, {loops, marks, notes}},
                 {"aiff", "SSND", {aiff[0], aiff[1], instrument}, {}}};
    for (const auto &[extension, samples, always, untilAnEdit] : cases) {
        SCOPED_TRACE(extension);
        path = folder.filePath(QString("chunks.") + extension);
        make({"-bitexact"});
        QByteArray file = *platform::readFile(path), chunks;
        for (const auto *list : {&always, &untilAnEdit})
            for (const QByteArray &each : *list)
                chunks += each.startsWith("IENG") ? waveList : each;
        ASSERT_TRUE(platform::writeFile(path, file.insert(file.indexOf(samples), chunks)));

        const auto document = open();
        const auto expect = [&](const std::vector<QByteArray> &list, bool there) {
            const QByteArray now = *platform::readFile(path);
            for (const QByteArray &each : list)
                EXPECT_EQ(now.contains(each), there) << each.toStdString();
        };
        changeTitle(*document);
        expect(always, true);
        expect(untilAnEdit, true);
        cut(*document, 1000, 2000);
        expect(always, true);
        expect(untilAnEdit, false);
    }
}

TEST_F(KeptFile, NotesAndRegionsFollowTheirMarkers) {
    make({"-bitexact"});
    const QByteArray place = QByteArray::fromHex("88130000"), number = QByteArray::fromHex("07000000");
    const QByteArray region = "rgn " + QByteArray(8, 0) + "Chorus";
    const auto entries = [&](const QByteArray &marker, quint32 length) {
        QByteArray frames(4, 0);
        qToLittleEndian(length, frames.data());
        return std::pair(chunk("note", marker + "Listen", false),
                         chunk("ltxt", marker + frames + region, false));
    };
    const auto &[note, text] = entries(number, 4000);
    const QByteArray cue =
        QByteArray::fromHex("01000000") + number + place + "data" + QByteArray(8, 0) + place;
    QByteArray file = *platform::readFile(path);
    file.insert(file.indexOf("data"), chunk("cue ", cue, false) + chunk("LIST", "adtl" + note + text, false));
    ASSERT_TRUE(platform::writeFile(path, file));

    const auto document = open();
    const auto expect = [&](quint32 marker, quint32 length) {
        QByteArray id(4, 0);
        qToLittleEndian(marker, id.data());
        const auto &[noteNow, textNow] = entries(id, length);
        const QByteArray now = *platform::readFile(path);
        EXPECT_TRUE(now.contains(noteNow));
        EXPECT_TRUE(now.contains(textNow));
    };
    document->markers()->addMarker({"First", 10});
    save(*document);
    expect(1, 4000);
    const QByteArray now = *platform::readFile(path);
    EXPECT_LT(now.lastIndexOf("labl"), now.indexOf("mcol")) << "players stop at what they don't know";
    // The cut lies within the region.
    cut(*document, 6000, 7000);
    expect(1, 3000);
}

TEST_F(KeptFile, ANewTitleListsNoMarkerTwice) {
    make({"-bitexact"});
    const auto point = [](const char *number, const char *place) {
        const QByteArray frames = QByteArray::fromHex(place);
        return QByteArray::fromHex(number) + frames + "data" + QByteArray(8, 0) + frames;
    };
    const QByteArray points =
        QByteArray::fromHex("02000000") + point("05000000", "00000000") + point("06000000", "88130000");
    QByteArray file = *platform::readFile(path);
    ASSERT_TRUE(platform::writeFile(path, file.insert(file.indexOf("data"), chunk("cue ", points, false))));
    const auto document = open();
    const std::vector<std::string> starts = said("chapter=start");
    ASSERT_EQ(starts.size(), 2);
    changeTitle(*document);
    EXPECT_EQ(said("chapter=start"), starts);
    cut(*document, 6000, 7000);
    EXPECT_EQ(said("chapter=start").size(), 2);
}

TEST_F(KeptFile, ATagStaysWhereOtherProgramsLookForIt) {
    make({"-bitexact"});
    outputOf("/usr/bin/python3", {"-c", R"(
import mutagen, sys
from mutagen.id3 import TIT2
file = mutagen.File(sys.argv[1])
file.add_tags()
file.tags.add(TIT2(text='Old'))
file.save())",
                                  path});
    const auto title = [&] {
        return outputOf("/usr/bin/python3",
                        {"-c", "import mutagen, sys; print(mutagen.File(sys.argv[1]).tags['TIT2'])", path});
    };
    const auto document = open();
    changeTitle(*document);
    EXPECT_EQ(title(), "New\n");
    cut(*document, 1000, 2000);
    EXPECT_EQ(title(), "New\n");
}

TEST_F(KeptFile, ARecordingGoesOnToSayWhenItBegan) {
    make({"-write_bext", "1", "-metadata", "time_reference=1000000"});
    const QByteArray field = "<TIMESTAMP_SAMPLES_SINCE_MIDNIGHT_LO>";
    QByteArray file = *platform::readFile(path);
    file.insert(file.indexOf("data"), chunk("iXML", field + "1000000</", false));
    ASSERT_TRUE(platform::writeFile(path, file));
    const auto document = open();
    const auto reference = [&] { return said("format_tags=time_reference"); };
    cut(*document, 0, 480);
    EXPECT_THAT(reference(), testing::ElementsAre("time_reference=1000480"));
    EXPECT_TRUE(platform::readFile(path)->contains(field + "1000480</"));
    cut(*document, 1000, 2000);
    EXPECT_THAT(reference(), testing::ElementsAre("time_reference=1000480"));
    document->undoManager()->undo();
    document->undoManager()->undo();
    save(*document);
    EXPECT_THAT(reference(), testing::ElementsAre("time_reference=1000000"));
}

/// Some programs show the titles in these chunks rather than the usual one.
TEST_F(KeptFile, ChunksThatRepeatATitleFollowIt) {
    make({"-metadata", "title=Old & wet", "-metadata", "artist=Anna"});
    QByteArray file = *platform::readFile(path);
    const auto chunks = [](const QByteArray &title, const QByteArray &escaped) {
        return chunk("bext", title.leftJustified(256, '\0') + "Recorder" + QByteArray(338, '\0'), false) +
               chunk("cart", "0101" + title.left(64).leftJustified(64, '\0') + QByteArray(1980, '\0'),
                     false) +
               chunk("iXML", "<BWFXML><NOTE>" + escaped + "</NOTE><TAKE>1</TAKE></BWFXML>", false);
    };
    file.insert(file.indexOf("data"), chunks("Old & wet", "Old &amp; wet"));
    ASSERT_TRUE(platform::writeFile(path, file));
    const auto document = open();
    changeTitle(*document);
    EXPECT_TRUE(platform::readFile(path)->contains(chunks("New", "New")));
    cut(*document, 1000, 2000);
    EXPECT_TRUE(platform::readFile(path)->contains(chunks("New", "New")));
}

TEST_F(KeptFile, LoopsAndLoudnessHoldForTheirSound) {
    const auto loops = [](int64_t first, int64_t last) {
        QByteArray chunk = QByteArray::fromHex("000000000000000061510000") + QByteArray(48, 0);
        chunk[28] = 1;
        qToLittleEndian(quint32(first), chunk.data() + 44);
        qToLittleEndian(quint32(last), chunk.data() + 48);
        return chunk;
    };
    const QByteArray loudness = QByteArray::fromHex("04f7bc029cfff8f830f8"),
                     unknown = QByteArray("\xff\x7f").repeated(5);
    make({"-write_bext", "1", "-metadata", "time_reference=9"});
    QByteArray file = *platform::readFile(path);
    const qsizetype bext = file.indexOf("bext") + 8;
    file[bext + 346] = 2;
    file.replace(bext + 412, 10, loudness);
    file.insert(file.indexOf("data"), chunk("smpl", loops(1000, 30'000), false));
    ASSERT_TRUE(platform::writeFile(path, file));

    auto document = open();
    const auto expect = [&](const QByteArray &loop, const QByteArray &level) {
        const QByteArray now = *platform::readFile(path);
        EXPECT_EQ(now.indexOf(chunk("smpl", loop, false)) > 0, !loop.isEmpty());
        EXPECT_EQ(now.mid(now.indexOf("bext") + 8 + 412, 10), level);
    };
    const auto undo = [&] {
        document->undoManager()->undo();
        save(*document);
    };
    cut(*document, 100, 300);
    expect(loops(800, 29'800), unknown);
    undo();
    expect(loops(1000, 30'000), loudness);
    perform(*document, "selectAll:");
    perform(*document, "reverse:");
    EXPECT_TRUE(comesTrue([&] { return document->isEdited(); }));
    save(*document);
    expect(loops(1000, 30'000), unknown);
    undo();

    for (const QString name : {"a.velm", "a.flac", "a.wav"}) {
        path = folder.filePath(name);
        const auto format =
            QMSoundFormatManager::sharedInstance().formatForExtension(QFileInfo(name).suffix());
        EXPECT_EQ(lossesOf(document->contents(), {format}, path), QStringList());
        document->saveWith(path, Document::SaveKind::SaveAs, {format});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        document->close();
        document = open();
    }
    expect(loops(1000, 30'000), loudness);

    document->currentTrack()->sound()->setSelection({20'000, 21'000});
    perform(*document, "clear:");
    EXPECT_THAT(lossesOf(document->contents(), {document->format()}, path).join(' ').toStdString(),
                testing::HasSubstr("Loops"));
}

TEST_F(KeptFile, ReplayGainComesBackWithItsSound) {
    const QStringList gain = {"-metadata", "replaygain_track_gain=-3 dB"};
    for (const char *extension : {"flac", "mp3", "ogg", "m4a"}) {
        SCOPED_TRACE(extension);
        path = folder.filePath(QString("sound.") + extension);
        make(gain);
        // ffmpeg doesn't write this tag there.
        if (path.endsWith("m4a"))
            mend("file['----:com.apple.iTunes:replaygain_track_gain'] = b'-3 dB'");
        const auto hasGain = [&] {
            return std::ranges::count(tags(), std::string("replaygain_track_gain=-3 db")) == 1;
        };
        EXPECT_TRUE(hasGain());
        const auto document = open();
        cut(*document, 1000, 2000);
        EXPECT_FALSE(hasGain());
        document->undoManager()->undo();
        save(*document);
        EXPECT_TRUE(hasGain());
    }
}

TEST_F(KeptFile, TimedLyricsComeBackWithTheirSound) {
    path = folder.filePath("sound.mp3");
    make({});
    mend("file.tags.add(mutagen.id3.SYLT(encoding=3, lang='eng', format=2, type=1, text=[('La', 500)]))");
    const auto document = open();
    const auto asks = [&] {
        return lossesOf(document->contents(), {document->format()}, path).join(' ').contains("line by line");
    };
    // Saves without asking about losses.
    const auto saveWhole = [&] {
        document->saveWith(path, Document::SaveKind::SaveAs, {document->format()});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        return platform::readFile(path)->contains("SYLT");
    };
    EXPECT_FALSE(asks());
    EXPECT_TRUE(saveWhole()) << "the same sound, encoded anew";
    for (int round = 0; round < 2; round++) {
        document->currentTrack()->sound()->setSelection({1000, 2000});
        perform(*document, "clear:");
        EXPECT_TRUE(asks());
        EXPECT_FALSE(saveWhole());
        EXPECT_FALSE(asks()) << "they are gone already";
        document->undoManager()->undo();
        EXPECT_FALSE(asks());
        EXPECT_TRUE(saveWhole());
    }
}

/// Saves from one kind of file to the next.
TEST_F(KeptFile, TextsOfOtherProgramsComeIntoOtherKindsOfFiles) {
    path = folder.filePath("sound.mp3");
    make({"-metadata", "catalognumber=7", "-metadata", "disc=1/2"});
    outputOf("/usr/bin/python3", {"-c", R"(
import mutagen, subprocess, sys
from mutagen.id3 import APIC
file = mutagen.File(sys.argv[1])
for kind, color in ((3, 'red'), (4, 'blue')):
    picture = ['ffmpeg', '-v', 'error', '-f', 'lavfi', '-i', f'color={color}:s=32x32', '-frames:v', '1']
    data = subprocess.run(picture + ['-f', 'mjpeg', '-'], capture_output=True).stdout
    file.tags.add(APIC(encoding=0, mime='image/jpeg', type=kind, desc=color, data=data))
file.save())",
                                  path});
    const auto pictures = [&] {
        return outputOf("ffprobe", {"-v", "error", "-select_streams", "v", "-show_entries",
                                    "stream=codec_name", "-of", "csv=p=0", path})
            .count("mjpeg");
    };
    ASSERT_EQ(pictures(), 2);
    auto document = open();
    for (const QString extension : {"flac", "ogg", "m4a", "wav", "ogg", "mp3"}) {
        SCOPED_TRACE(extension.toStdString());
        path = folder.filePath("sound." + extension);
        const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(extension);
        EXPECT_EQ(lossesOf(document->contents(), {format}, path), QStringList());
        document->saveWith(path, Document::SaveKind::SaveAs, {format});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        if (extension == "wav") // ffprobe doesn't show all tags there
            continue;
        EXPECT_THAT(tags(), testing::IsSupersetOf({"catalognumber=7", "disc=1/2"}));
        EXPECT_EQ(pictures(), 2);
        if (extension == "ogg") { // where other programs write names in small letters
            document->close();
            mend("file.tags[:] = [(name.lower(), text) for name, text in file.tags]");
            document = open();
        }
    }
}

TEST_F(KeptFile, EachKindSaysHowManyTracksThereAre) {
    path = folder.filePath("sound.flac");
    make({"-metadata", "track=3", "-metadata", "tracktotal=12", "-metadata", "disc=1", "-metadata",
          "totaldiscs=2"});
    const auto document = open();
    const std::vector<std::string> apart = {"track=3", "tracktotal=12", "disc=1", "totaldiscs=2"},
                                   together = {"track=3/12", "disc=1/2"};
    for (const auto &[extension, expected] :
         {std::pair("ogg", apart), {"mp3", together}, {"m4a", together}, {"flac", together}}) {
        SCOPED_TRACE(extension);
        path = folder.filePath(QString("next.") + extension);
        document->saveWith(path, Document::SaveKind::SaveAs,
                           {QMSoundFormatManager::sharedInstance().formatForExtension(extension)});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        EXPECT_THAT(tags(), testing::IsSupersetOf(expected));
        EXPECT_EQ(std::ranges::count_if(tags(),
                                        [](const std::string &tag) { return tag.find("total") != tag.npos; }),
                  expected == apart ? 2 : 0);
    }
}

TEST_F(KeptFile, TheQuestionNamesWhatAnotherKindLacks) {
    const struct {
        const char *from;
        QStringList making;
        const char *to, *lost;
    } cases[] = {
        {"wav", {"-write_bext", "1", "-metadata", "time_reference=9"}, "flac", ""},
        {"wav", {"-write_bext", "1", "-metadata", "time_reference=9"}, "mp3", "when the recording began"},
        {"wav", {"-c:a", "pcm_s32le"}, "flac", "rounded to 24 bits"},
        {"wav", {"-c:a", "pcm_f64le"}, "wav", "rounded to 32-bit floats"},
        {"wav", {"-c:a", "pcm_f32le"}, "wav", ""},
        {"caf", {"-c:a", "pcm_f64be"}, "caf", "rounded to 32-bit floats"},
        {"mov", {"-c:a", "pcm_s32le"}, "mov", "rounded to 32-bit floats"},
        {"wav", {"-c:a", "pcm_f32le"}, "flac", "24 bits in place of 32"},
        {"wav", {"-c:a", "pcm_s32le"}, "mp3", ""},
        {"wav", {"-ar", "100"}, "mp3", "8,000 hz"},
        {"flac", {"-metadata", "mood=calm"}, "wma", "mood"},
        {"flac", {"-metadata", "track=3", "-metadata", "tracktotal=12"}, "wma", ""},
        {"wav", {"-metadata", "IARL=X 7"}, "flac", "shelf mark (iarl)"},
        {"m4a", {"-ac", "6"}, "flac", "one sound in stereo"},
        {"mov", {"-map", "0", "-map", "0", "-disposition:a", "default"}, "mov", "one mono sound"},
        {"ogg",
         {"-metadata", "chapter001=00:00:00.000", "-metadata", "chapter001url=http://localhost"},
         "caf",
         "links of chapters"},
    };
    for (const auto &[from, making, to, lost] : cases) {
        SCOPED_TRACE(std::string(from) + ' ' + making.join(' ').toStdString() + ' ' + to);
        path = folder.filePath(QString("sound.") + from);
        make(making);
        const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(to);
        const QStringList losses = lossesOf(open()->contents(), {format}, folder.filePath("new"));
        EXPECT_THAT(losses.join(' ').toLower().toStdString(),
                    *lost ? testing::Matcher<std::string>(testing::HasSubstr(lost)) : "");
    }
}

TEST_F(KeptFile, TheQuestionNamesWhatOnlyADiscHas) {
    path = folder.filePath("disc.flac");
    make({"-ar", "44100"});
    ASSERT_TRUE(platform::writeFile(folder.filePath("sheet"),
                                    "FILE \"a\" WAVE\nTRACK 01 AUDIO\nINDEX 01 00:00:00\n"));
    outputOf("metaflac", {"--import-cuesheet-from=" + folder.filePath("sheet"), path});
    QByteArray file = *platform::readFile(path);
    ASSERT_TRUE(platform::writeFile(path, file.insert(42, QByteArray("\2\0\0\x8NameData", 12))));
    const auto document = open();
    for (const QString to : {"flac", "velm", "wav", "mp3"}) {
        const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(to);
        const QString losses = lossesOf(document->contents(), {format}, folder.filePath("new")).join(' ');
        EXPECT_EQ(losses.contains("cue sheet") && losses.contains("Name"), to == "wav" || to == "mp3")
            << losses.toStdString();
    }
}

TEST_F(KeptFile, TheQuestionNamesMarkersThatDoNotFit) {
    make({});
    QMMarkerList::Markers markers;
    for (int64_t position = 0; position < 40'000; position++)
        markers.push_back({"Word", position});
    const auto document = open();
    document->markers()->replaceMarkersWith(markers);
    for (const auto &[extension, said] : {std::pair("flac", "33,000"), {"aiff", "32,767"}, {"m4a", ""}}) {
        const SaveChoice choice = {QMSoundFormatManager::sharedInstance().formatForExtension(extension)};
        const QString losses = lossesOf(document->contents(), choice, path).join(' ');
        EXPECT_EQ(losses.contains("markers"), *said != 0) << extension;
        EXPECT_TRUE(losses.contains(said)) << losses.toStdString();
    }
}
