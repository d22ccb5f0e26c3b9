#include "framework/model/QMMarkerList.h"
#include "framework/model/MarkerCuts.h"
#include "framework/model/QMTrackContent.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"

#include <gtest/gtest.h>

TEST(QMMarker, GoesOnCountingWhereTheLastOneStopped) {
    const struct {
        QString last, next;
    } cases[] = {{"Take 9", "Take 10"},
                 {"Marker 01", "Marker 02"},
                 {"Take 7b", "Take 8b"},
                 {"100% done", "101% done"},
                 {"50 %s %n", "51 %s %n"},
                 {"Chorus", "Chorus 2"},
                 {"Half % of it", "Half % of it 2"},
                 {"%d", "%d 2"},
                 {"", "Marker 01"}};
    for (const auto &[last, next] : cases) {
        QMMarker{last, 0, 3}.save();
        const QMMarker marker = QMMarker::markerAt(5);
        EXPECT_EQ(marker, (QMMarker{next, 5, 3})) << last.toStdString();
    }
}

static std::shared_ptr<QMMarkerList> listOf(std::initializer_list<int64_t> positions) {
    QMMarkerList::Markers markers;
    for (const int64_t position : positions)
        markers.push_back({QString::number(position), position, 0});
    return std::make_shared<QMMarkerList>(markers);
}

static std::vector<int64_t> positions(const QMMarkerList::Markers &markers) {
    std::vector<int64_t> positions;
    for (const QMMarker &marker : markers)
        positions.push_back(marker.position);
    return positions;
}

using Positions = std::vector<int64_t>;

TEST(QMMarkerList, FindsItsMarkersInOrder) {
    const auto list = listOf({200, 50, 100});
    EXPECT_EQ(positions(list->markersFrom(50, 100)), (Positions{50, 100}));
    EXPECT_EQ(positions(list->markersFrom(101, 99)), Positions{});
    EXPECT_EQ(list->markerBefore(100)->position, 50);
    EXPECT_EQ(list->markerAfter(100)->position, 200);
    EXPECT_FALSE(list->markerBefore(50));
    EXPECT_FALSE(list->markerAfter(200));
}

TEST(QMMarkerList, FollowsEditsAndTakesThemBack) {
    const auto undo = std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    const auto list = listOf({50, 100, 150, 200, 250});
    list->setUndoManager(undo);
    list->clearMarkers({100, 200});
    EXPECT_EQ(positions(list->markers()), (Positions{50, 100, 150}));
    undo->breakGroup();
    list->insertMarkers({{"new", 5, 0}}, {60, 70});
    EXPECT_EQ(positions(list->markers()), (Positions{50, 65, 110, 160}));
    undo->undo();
    undo->undo();
    EXPECT_EQ(positions(list->markers()), (Positions{50, 100, 150, 200, 250}));
    EXPECT_EQ(undo->contentNumber(), 0);
}

TEST(QMMarkerList, TakesOverWhatComesInThePlaceOfAsMuchSound) {
    const struct {
        bool keepsReplaced;
        QMMarkerList::Markers brought;
        Positions expected;
    } cases[] = {
        {false, {}, {50, 100, 150, 200, 250}},
        {false, {{"new", 20}}, {50, 120, 200, 250}},
        {true, {{"new", 20}}, {50, 100, 120, 150, 200, 250}},
        {false, {{"100", 0}, {"150", 50}}, {50, 100, 150, 200, 250}}, // pasted where it was copied
    };
    for (const auto &[keepsReplaced, brought, expected] : cases) {
        const auto list = listOf({50, 100, 150, 200, 250});
        list->follow({.range = {100, 200}, .newLength = 100, .markers = brought}, keepsReplaced);
        EXPECT_EQ(positions(list->markers()), expected);
    }
}

TEST(QMMarkerList, KeepsWhatIsLeftOfARegion) {
    const QMMarker region = {.name = "Verse", .position = 100, .length = 200, .notes = {{"note", "a"}}};
    const struct {
        QMSoundSelection cut;
        int64_t position, length; ///< 0: the region is removed with its sound
    } cases[] = {{{150, 200}, 100, 150}, {{50, 150}, 50, 150},   {{0, 250}, 0, 50},
                 {{100, 300}, 0, 0},     {{250, 900}, 100, 150}, {{50, 900}, 0, 0}};
    for (const auto &[cut, position, length] : cases) {
        SCOPED_TRACE(cut.start());
        const auto list = std::make_shared<QMMarkerList>(QMMarkerList::Markers{region});
        cutMarkers(*list, cut, 900);
        QMMarker left = region;
        left.position = position;
        left.length = length;
        EXPECT_EQ(list->markers(), length ? QMMarkerList::Markers{left} : QMMarkerList::Markers());
    }
}

TEST(QMMarkerList, RemovesEachMarkerOnceHoweverManyAreAlike) {
    const auto list =
        std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"a", 1, 0}, {"a", 1, 0}, {"b", 1, 0}});
    list->removeMarkers({{"a", 1, 0}, {"c", 1, 0}});
    EXPECT_EQ(list->markers(), (QMMarkerList::Markers{{"a", 1, 0}, {"b", 1, 0}}));
}

TEST(QMMarkerList, IsTheSameFromItsArchive) {
    const auto list =
        std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"Übergang", 1LL << 40, 4}, {"", 3, 0}});
    const auto archive = platform::writeArchive(platform::archivedValue(list));
    ASSERT_TRUE(archive);
    const auto read = platform::readArchive(*archive, QMMarkerList::decoders());
    ASSERT_TRUE(read);
    EXPECT_EQ(platform::archivedObject<QMMarkerList>(*read)->markers(), list->markers());
}
