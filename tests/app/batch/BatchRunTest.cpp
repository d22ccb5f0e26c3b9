#include "app/batch/BatchRun.h"

#include "app/batch/QMBatchProcessor.h"
#include "app/batch/SelectionActions.h"
#include "framework/model/QMMarkerList.h"
#include "framework/services/QMTaskMultiSplitter.h"
#include "platform/system/Files.h"
#include "platform/system/Machine.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/batch/Files.h"
#include "tests/support/SmartEdits.h"

#include <atomic>
#include <barrier>
#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// Doubles the samples, or fails, warns or throws.
struct Double : QMBatchAction {
    enum What { Works, Fails, Warns, Throws };
    explicit Double(What what = Works) : QMBatchAction("Double", "Double"), what(what) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &) const override {
        for (const auto &track : sound.tracks) {
            const std::vector<int16_t> samples = integersOf(track->sound()->data());
            const std::vector<float> doubled(samples.size(), float(samples[0]) / 16384);
            track->sound()->replace({0, int64_t(samples.size())}, dataOf(doubled));
        }
        if (what == Throws)
            throw std::runtime_error("broken");
        if (what == Fails)
            return platform::Error{"", 1, "too loud"};
        sound.warning = what == Warns ? "rather loud" : "";
        return sound;
    }
    const What what;
};

class BatchRunTest : public FilesTest {
protected:
    BatchRunTest() {
        _trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash";
        QDir(_trash).removeRecursively();
        QDir().mkpath(path("out"));
    }

    std::string run(const QStringList &names) {
        QStringList paths;
        for (const QString &name : names)
            paths += path(name);
        BatchReport report;
        runBatch(_processor, paths, report, *_task);
        return report.plainText().toStdString();
    }
    void add(Double::What what) { _processor.actions.push_back(std::make_shared<Double>(what)); }
    QStringList inTrash() const { return QDir(_trash + "/files").entryList(QDir::Files); }

    QMBatchProcessor _processor;
    QString _trash;
};

} // namespace

/// The user's choices decide where the results and originals are afterwards. Each case begins with a file
/// "a.wav" whose samples are 5.
TEST_F(BatchRunTest, LosesNoOriginal) {
    struct Case {
        const char *what;
        bool elsewhere, deletes;
        Double::What action;
        int here, there, trash; ///< first samples of "a.wav" in each folder; 0: no such file
        const char *report;
        int second = 0; ///< first sample of "a-2.wav" beside the original
    };
    const Case cases[] = {
        {"in place, as the window says", false, false, Double::Works, 10, 0, 5, ""},
        {"in place, without the original", false, true, Double::Works, 10, 0, 5, ""},
        {"elsewhere", true, false, Double::Works, 5, 10, 0, ""},
        {"elsewhere, without the original", true, true, Double::Works, 0, 10, 5, ""},
        {"a failure", true, true, Double::Fails, 5, 5, 0,
         "An error occurred while processing 'a.wav': too loud"},
        {"a failure in place", false, true, Double::Fails, 5, 0, 0, "too loud", 5},
        {"a warning", true, true, Double::Warns, 0, 10, 5,
         "A warning was raised while processing 'a.wav': rather"},
        {"an exception", false, true, Double::Throws, 5, 0, 0, "broken"},
    };
    for (const Case &each : cases) {
        SCOPED_TRACE(each.what);
        QDir(_trash).removeRecursively();
        for (const char *name : {"out/a.wav", "a.wav", "a-2.wav"})
            QFile::remove(path(name));
        write("a.wav", 5);
        _processor = {};
        _processor.location = each.elsewhere ? path("out") : QString();
        _processor.deleteOriginal = each.deletes;
        add(each.action);
        const std::string report = run({"a.wav"});
        EXPECT_THAT(report, *each.report ? testing::Matcher<std::string>(HasSubstr(each.report)) : "");
        EXPECT_EQ(sampleIn(path("a.wav")), each.here);
        EXPECT_EQ(sampleIn(path("a-2.wav")), each.second);
        EXPECT_EQ(sampleIn(path("out/a.wav")), each.there);
        EXPECT_EQ(sampleIn(_trash + "/files/a.wav"), each.trash);
    }
}

/// An original stays where it is when its new file lacks something.
TEST_F(BatchRunTest, KeepsOriginalsThatHoldMore) {
    write("loud.wav", 20'000);
    add(Double::Works);
    EXPECT_THAT(run({"loud.wav"}), HasSubstr("'loud.wav': It was too loud, and is cut off by 1.7 dB now."));
    EXPECT_EQ(sampleIn(path("loud.wav")), 20'000);
    EXPECT_EQ(sampleIn(path("loud-2.wav")), 32767);

    const QMMarkerList::Markers markers = {{"Verse", 3}};
    write("a.wav", 5, {{"QMMarkerList", platform::archivedValue(std::make_shared<QMMarkerList>(markers))}});
    _processor.actions.clear();
    _processor.format = QMSoundFormatManager::sharedInstance().formatForExtension("au");
    _processor.deleteOriginal = true;
    EXPECT_THAT(run({"a.wav"}), HasSubstr("lacks something. Markers will be lost."));
    EXPECT_EQ(sampleIn(path("a.wav")), 5);
    EXPECT_EQ(sampleIn(path("a.au")), 5);
    write("cut.wav", 5);
    ASSERT_TRUE(QFile::resize(path("cut.wav"), QFileInfo(path("cut.wav")).size() - 8));
    EXPECT_THAT(run({"cut.wav"}), HasSubstr("'cut.wav': The file is damaged."));
    EXPECT_EQ(sampleIn(path("cut.wav")), 5);
    EXPECT_THAT(inTrash(), testing::IsEmpty());

    _processor.deleteOriginal = false; // the user gets only a warning
    _processor.location = path("out");
    EXPECT_EQ(run({"a.wav"}), "Warning: The new file of 'a.wav' lacks something. Markers will be lost.");
    ASSERT_TRUE(QFile::copy(path("a.wav"), path("b.wav")));
    _processor.location = path("out2");
    QDir().mkpath(path("out2"));
    EXPECT_EQ(run({"a.wav", "b.wav"}),
              "Warning: 2 new files lack something: those of 'a.wav', 'b.wav'. Markers will be lost.");
}

TEST_F(BatchRunTest, ReplacesAFileWithTheEndingOfAnotherKind) {
    write("a.wav", 5);
    ASSERT_TRUE(QFile::rename(path("a.wav"), path("a.mp3")));
    add(Double::Works);
    EXPECT_EQ(run({"a.mp3"}), "");
    EXPECT_THAT(names(), ElementsAre("a.wav"));
    EXPECT_THAT(inTrash(), ElementsAre("a.mp3"));
}

/// The folder for the results is that of the sources, by another name.
TEST_F(BatchRunTest, KnowsItsSourcesThroughLinks) {
    write("a.wav", 5);
    ASSERT_TRUE(QFile::link(path("."), path("link")));
    _processor.location = path("link");
    _processor.deleteOriginal = true;
    add(Double::Works);
    EXPECT_EQ(run({"a.wav"}), "");
    EXPECT_EQ(sampleIn(path("a.wav")), 10);
    EXPECT_THAT(inTrash(), ElementsAre("a.wav"));
}

/// As in a save, the file to which a link leads is replaced, and the link stays.
TEST_F(BatchRunTest, ReplacesFilesThroughLinks) {
    write("in/song.wav", 5);
    write("elsewhere/other.wav", 5);
    ASSERT_TRUE(QFile::link("song.wav", path("in/a link.wav")));
    ASSERT_TRUE(QFile::link("../elsewhere/other.wav", path("in/one more.wav")));
    add(Double::Works);
    EXPECT_THAT(run({"in"}), HasSubstr("'song.wav': It is there under another name, too"));
    for (const char *name : {"in/song.wav", "elsewhere/other.wav"})
        EXPECT_EQ(sampleIn(path(name)), 10) << name;
    for (const char *name : {"in/a link.wav", "in/one more.wav"})
        EXPECT_TRUE(QFileInfo(path(name)).isSymLink()) << name;
    EXPECT_THAT(inTrash(), ElementsAre("other.wav", "song.wav"));
}

/// No result takes the place of another result, or of a source that hasn't been read yet.
TEST_F(BatchRunTest, GivesEachResultAPlaceOfItsOwn) {
    for (const char *name : {"in/1/a.wav", "in/2/a.wav", "in/b.wav", "in/c.wav"})
        write(name, 5);
    _processor.recursive = true;
    _processor.location = path("out");
    EXPECT_THAT(run({"in"}), testing::MatchesRegex(
                                 ".* '[12]/a.wav': The new file is called 'a-2.wav', since there is .*"));
    EXPECT_THAT(names("out"), ElementsAre("a-2.wav", "a.wav", "b.wav", "c.wav"));
    _processor.hierarchy = true;
    EXPECT_THAT(run({"in"}), HasSubstr("2 files were already there."));
    EXPECT_THAT(names("out/2"), ElementsAre("a.wav"));

    _processor = {};
    _processor.doChangeName = true;
    _processor.newName = "b";
    _processor.recursive = false;
    add(Double::Works);
    run({"in"});
    EXPECT_THAT(names("in"), ElementsAre("b-2.wav", "b.wav", "c.wav"));
    EXPECT_EQ(sampleIn(path("in/b.wav")), 10) << "its own result may take its place";
}

TEST_F(BatchRunTest, TellsWhatItCantReadAndDoesTheOthers) {
    write("in/good.wav", 5);
    write("in/deep/good too.wav", 5);
    ASSERT_TRUE(platform::writeFile(path("in/damaged.wav"), "RIFF"));
    ASSERT_TRUE(platform::writeFile(path("in/notes.txt"), "no sound"));
    ASSERT_EQ(mkfifo(QFile::encodeName(path("in/pipe.wav")), 0600), 0);
    ASSERT_TRUE(QFile::link(path("in"), path("in/deep/loop")));
    write("elsewhere/linked.wav", 5);
    ASSERT_TRUE(QFile::link(path("elsewhere"), path("in/more")));
    ASSERT_TRUE(QFile::link(path("nowhere"), path("in/gone.wav")));
    for (const char *name : {"in/deep/old.voc", "in/film.mkv", "in/list.m3u", "in/list.pls",
                             "in/deep/\xC5sa.wav", "in/\xC5sa.txt"})
        ASSERT_EQ(mknod(QFile::encodeName(path(".")) + "/" + name, S_IFREG | 0600, 0), 0);
    _processor.recursive = true;
    _processor.location = path("out");
    EXPECT_THAT(run({"in"}), AllOf(HasSubstr("'damaged.wav'"), HasSubstr("'pipe.wav': This is not a file."),
                                   HasSubstr("'loop'"), HasSubstr("'more': This link leads to"),
                                   HasSubstr("'gone.wav'"), HasSubstr("'deep/old.voc'"),
                                   HasSubstr("'film.mkv'"), HasSubstr("'deep/Åsa.wav': Its name"),
                                   testing::Not(testing::ContainsRegex("notes|list|txt"))));
    EXPECT_THAT(names("out"), ElementsAre("good too.wav", "good.wav", "linked.wav"));

    EXPECT_EQ(run({"in/notes.txt"}), "Warning: No sound files were found.");
    _processor.location = path("away");
    EXPECT_THAT(run({"in"}), HasSubstr("is missing"));
    EXPECT_FALSE(QFile::exists(path("away")));
}

TEST_F(BatchRunTest, TakesTheNamesThatMatch) {
    for (const char *name : {"in/Take 1.wav", "in/Retake.wav"})
        write(name, 5);
    _processor.doFilterFiles = _processor.doChangeName = true;
    _processor.fileFilter = "^Take (\\d)";
    _processor.newName = "No. \\1";
    _processor.location = path("out");
    EXPECT_EQ(run({"in"}), "");
    EXPECT_THAT(names("out"), ElementsAre("No. 1.wav"));
    _processor.fileFilter = "(";
    EXPECT_THAT(run({"in"}), HasSubstr("makes no sense"));
}

TEST_F(BatchRunTest, SelectsAndCutsWithTheMarkers) {
    setSmartEdits(0);
    std::vector<int16_t> samples(44100 * 3);
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = int16_t(i / 44100 + 1);
    const auto markers = std::make_shared<QMMarkerList>(QMMarkerList::Markers{
        {.name = "early", .position = 10}, {.name = "late", .position = 44100 * 2 + 7}});
    const auto selecting = std::make_shared<QMSetSelectionAction>();
    selecting->set(1.5F, QMSetSelectionAction::End);
    EXPECT_EQ(selecting->name(), "Select 1.5 seconds from end");
    const struct {
        std::shared_ptr<QMBatchAction> action;
        int first, last;
        int64_t length, marker;
    } cases[] = {{std::make_shared<QMCropAction>(), 2, 3, 66150, 22057},
                 {std::make_shared<QMDeleteAction>(), 1, 2, 66150, 10},
                 {std::make_shared<QMSelectAllAction>(), 1, 3, 44100 * 3, 10}};
    for (const auto &[action, first, last, length, marker] : cases) {
        QMBatchSound sound = {{trackOf(dataOf(samples))},
                              {{"QMMarkerList", platform::archivedValue(markers)}}};
        sound = *action->perform(*selecting->perform(sound, *_task), *_task);
        const auto left = samplesOf(*sound.tracks[0]);
        EXPECT_EQ(int64_t(left.size()), length);
        EXPECT_EQ(left.front(), first);
        EXPECT_EQ(left.back(), last);
        EXPECT_EQ(
            platform::archivedObject<QMMarkerList>(sound.metadata["QMMarkerList"])->markers()[0].position,
            marker);
    }
}

/// After actions that only select, the file is copied as it is: encoding it again would drop chunks that are
/// true for the old samples only.
TEST_F(BatchRunTest, CopiesASoundThatNoActionChanged) {
    const QByteArray peak = QByteArray("PEAK\4\0\0\0", 8) + "1234";
    const auto hasPeakAfter = [&](const std::vector<std::shared_ptr<QMBatchAction>> &actions) {
        write("a.wav", 5);
        EXPECT_TRUE(platform::writeFile(path("a.wav"), *platform::readFile(path("a.wav")) + peak));
        _processor.actions = actions;
        EXPECT_EQ(run({"a.wav"}), "");
        return platform::readFile(path("a.wav"))->contains(peak);
    };
    const auto selecting = std::make_shared<QMSelectAllAction>();
    EXPECT_TRUE(hasPeakAfter({selecting}));
    // All of the sound is selected, so cropping removes nothing.
    EXPECT_TRUE(hasPeakAfter({selecting, std::make_shared<QMCropAction>()}));
    EXPECT_FALSE(hasPeakAfter({selecting, std::make_shared<Double>()}));

    _processor.format = QMSoundFormatManager::sharedInstance().formatForExtension("wav");
    EXPECT_TRUE(hasPeakAfter({})) << "the file has the chosen format already";
    _processor.metadata = {{"QMBitdepth", 16}};
    EXPECT_TRUE(hasPeakAfter({}));
    _processor.metadata = {{"QMBitdepth", 24}};
    EXPECT_FALSE(hasPeakAfter({}));
}

TEST_F(BatchRunTest, RoundsFineSamplesThatAnActionHasChanged) {
    write("a.wav", 5, {{"QMBitdepth", 32}});
    QByteArray file = *platform::readFile(path("a.wav"));
    const qsizetype encoding = file.indexOf("fmt ") + 8;
    ASSERT_EQ(file[encoding], 3) << "floats";
    file[encoding] = 1; // integers
    ASSERT_TRUE(platform::writeFile(path("a.wav"), file));
    add(Double::Works);
    EXPECT_EQ(run({"a.wav"}), "");
    EXPECT_THAT(names(), testing::Not(testing::Contains("a-2.wav")));
}

/// Works on as many files at a time as the user wants, on each only once, and on none after "Cancel".
TEST_F(BatchRunTest, WorksOnSeveralFilesAtATime) {
    platform::UserDefaults &defaults = platform::UserDefaults::standard();
    const std::vector<BatchFile> files(10);
    for (const int limit : {1, 2, 0}) {
        defaults.setValue("QMMaxThreadsBatch", limit);
        const int expected =
            limit > 0 ? std::min(limit, platform::physicalCores()) : platform::physicalCores();
        std::mutex mutex;
        std::set<pthread_t> threads;
        std::atomic<int> done = 0;
        std::barrier all(std::min(expected, 10));
        workSideBySide(files, *_task, [&](const BatchFile &, QMProcessing &) {
            std::unique_lock lock(mutex);
            const bool isFirst = threads.insert(pthread_self()).second;
            lock.unlock();
            if (isFirst)
                all.arrive_and_wait();
            ++done;
        });
        EXPECT_EQ(int(threads.size()), std::min(expected, 10));
        EXPECT_EQ(done, 10);
    }
    defaults.setValue("QMMaxThreadsBatch", 1);
    int done = 0;
    workSideBySide(files, *_task, [&](const BatchFile &, QMProcessing &task) {
        ++done;
        task.cancel();
    });
    EXPECT_EQ(done, 1);
    defaults.setValue("QMMaxThreadsBatch", {});
}
