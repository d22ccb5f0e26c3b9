#include "app/joining/FileJoiner.h"

#include "platform/system/Files.h"
#include "tests/app/batch/Files.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

class FileJoinerTest : public FilesTest {
protected:
    JoinedFiles join(const QStringList &names, const JoinedQuality &wanted = {}) const {
        QStringList paths;
        for (const QString &name : names)
            paths += path(name);
        return joinFiles(paths, wanted, *_task).value_or(JoinedFiles{QMSoundData(QMSoundQuality())});
    }
    static std::vector<std::pair<std::string, int64_t>> places(const JoinedFiles &joined) {
        std::vector<std::pair<std::string, int64_t>> places;
        for (const QMMarker &marker : joined.markers)
            places.emplace_back(marker.name.toStdString(), marker.position);
        return places;
    }
};

TEST_F(FileJoinerTest, PutsOneBehindTheOtherWithTheirMarkers) {
    const auto markers =
        std::make_shared<QMMarkerList>(QMMarkerList::Markers{{.name = "m", .position = 100}});
    write("One.wav", dataOf(std::vector<int16_t>(48000, 1), 1, 48000));
    write("Two.wav", dataOf(std::vector<int16_t>(44100, 2), 1, 44100),
          {{"QMMarkerList", platform::archivedValue(markers)}});
    write("Three.wav", dataOf(std::vector<int16_t>(48000 * 2, 3), 2, 48000));
    ASSERT_TRUE(platform::writeFile(path("notes.txt"), "no sound"));

    const JoinedFiles joined = join({"One.wav", "notes.txt", "Two.wav", "Three.wav"});
    EXPECT_EQ(joined.data.quality(), QMSoundQuality(48000, 4, 1)) << "as the first";
    EXPECT_EQ(joined.bits, 16);
    EXPECT_EQ(joined.data.length(), 3 * 48000);
    EXPECT_THAT(places(joined), ElementsAre(std::pair("One", 0), std::pair("m", 48000 + 108),
                                            std::pair("Two", 48000), std::pair("Three", 96000)));
    EXPECT_THAT(joined.leftOut, ElementsAre("notes.txt: This is no sound file."));
    const auto samples = integersOf(joined.data);
    EXPECT_EQ(samples[47999], 1);
    EXPECT_EQ(samples[48000 + 24000], 2);
    EXPECT_EQ(samples[96000], 3);

    const JoinedFiles other = join({"Three.wav", "One.wav"}, {.rate = 44100, .channels = 2});
    EXPECT_EQ(other.data.quality(), QMSoundQuality(44100, 4, 2));
    EXPECT_EQ(other.data.length(), 2 * 44100);

    write("Named.wav", dataOf(std::vector<int16_t>(500), 1, 48000),
          {{"QMMarkerList", platform::archivedValue(std::make_shared<QMMarkerList>(
                                QMMarkerList::Markers{{.name = "Verse", .position = 0}}))}});
    EXPECT_THAT(places(join({"Named.wav", "One.wav"})),
                ElementsAre(std::pair("Verse", 0), std::pair("One", 500)));

    write("Slow.wav", dataOf(std::vector<int16_t>(50), 1, 100));
    EXPECT_EQ(join({"Slow.wav", "Slow.wav"}).data.length(), 100) << "at their own rate";
}
