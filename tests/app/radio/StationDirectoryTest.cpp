#include "app/radio/QMStreamDataSource.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Judge.h"

#include <QAbstractItemModelTester>
#include <gtest/gtest.h>

namespace {

QByteArray entry(const QByteArray &genre, const QByteArray &name, const QByteArray &bitrate = "128",
                 const QByteArray &type = "audio/mpeg", const QByteArray &url = "http://a.example/1") {
    return "<entry><server_name>" + name + "</server_name><listen_url>" + url + "</listen_url><server_type>" +
           type + "</server_type><bitrate>" + bitrate + "</bitrate><genre>" + genre +
           "</genre><current_song/></entry>\n";
}

QByteArray listing(const QByteArray &entries) {
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<directory>\n" + entries + "</directory>\n";
}

/// Returns a line "Genre: station station" for each genre.
std::string shown(const platform::Result<Genres> &genres) {
    QStringList lines;
    for (const Genre &genre : genres.value_or(Genres())) {
        QStringList names;
        for (const Station &station : genre.stations)
            names << station["stream"].toString() + '/' + station["format"].toString() + '/' +
                         station["bitrate"].toString();
        lines << genre.name + ": " + names.join(' ');
    }
    return lines.join('\n').toStdString();
}

TEST(StationDirectory, ListsWhatCanBePlayedByGenre) {
    QByteArray entries;
    for (const char *name : {"d", "B", "c", "a"})
        entries += entry("jazz", name) + entry("Rock", name) + entry("other", name);
    entries += entry("Few", "y &amp; z", "17") + entry("Few", "y &amp; z", "479kbps") +
               entry("Few", "low", "16") + entry("Few", "high", "480") + entry("Few", "vbr", "Quality 4") +
               entry("Few", "aac", "64", "audio/aacp") + entry("Few", "ogg", "64", "application/ogg") +
               entry("Few", "short", "64", "audio/mpeg", "http:/") + entry("", "none") + entry("Rock", "a");
    const std::string expected =
        "Rock: B/Mp3/128k a/Mp3/128k c/Mp3/128k d/Mp3/128k\n"
        "jazz: B/Mp3/128k a/Mp3/128k c/Mp3/128k d/Mp3/128k\n"
        "other: B/Mp3/128k a/Mp3/128k c/Mp3/128k d/Mp3/128k ogg/Ogg/64k y & z/Mp3/17k "
        "y & z/Mp3/479k";
    EXPECT_EQ(shown(genresInListing(listing(entries))), expected);
    EXPECT_EQ(shown(genresInListing(outputOf("gzip", {}, listing(entries)))), expected);
}

TEST(StationDirectory, PassesOverEntriesWithElementsInTheirTexts) {
    const QByteArray deep = QByteArray("<b>").repeated(100'000) + QByteArray("</b>").repeated(100'000);
    EXPECT_EQ(
        shown(genresInListing(listing(entry("Few", "a") + entry("Few", "x" + deep) + entry("Few", "z")))),
        "other: a/Mp3/128k z/Mp3/128k");
}

TEST(StationDirectory, KeepsWhatStandsBeforeDamage) {
    QByteArray entries;
    for (int i = 0; i < 1000; i++)
        entries += entry("Genre", "Station " + QByteArray::number(i));
    const QByteArray whole = listing(entries), packed = outputOf("gzip", {}, whole);
    for (const QByteArray &damaged : {whole.left(whole.size() / 2), packed.left(packed.size() / 2)}) {
        const auto genres = genresInListing(damaged);
        ASSERT_TRUE(genres);
        EXPECT_GT(genres->front().stations.size(), 300u);
        EXPECT_LT(genres->front().stations.size(), 1000u);
    }
    for (const QByteArray &nothing :
         {QByteArray(), QByteArray("<html>Welcome</html>"), listing({}), packed.left(20)})
        EXPECT_FALSE(genresInListing(nothing));
}

class OwnStations : public testing::Test {
protected:
    ~OwnStations() override {
        for (const char *key : {"QMPersonalStations", "QMStreamGenres"})
            defaults.setValue(key, {});
    }
    static Station station(const QString &name, const QString &genre) {
        return {{"stream", name}, {"url", "http://" + name.toLower() + ".example/"}, {"genre", genre}};
    }
    QStringList rows(const QMStreamDataSource &stations) const {
        QStringList rows;
        for (int genre = 1; genre < stations.rowCount(); genre++) {
            const QModelIndex parent = stations.index(genre, 0);
            rows << parent.data().toString() + ':';
            for (int row = 0; row < stations.rowCount(parent); row++)
                rows.last() += ' ' + stations.index(row, 0, parent).data().toString();
        }
        return rows;
    }

    platform::UserDefaults &defaults = platform::UserDefaults::standard();
};

TEST_F(OwnStations, AreFiledUnderTheirGenresAndKept) {
    QMStreamDataSource stations;
    const QAbstractItemModelTester tester(&stations, QAbstractItemModelTester::FailureReportingMode::Fatal);
    stations.addStream(station("Zebra", "Jazz"));
    stations.addStream(station("Ant", "Jazz"));
    stations.addStream(station("Owl", "Whale Song"));
    EXPECT_EQ(rows(stations), QStringList({"Jazz: Ant Zebra", "Whale Song: Owl"}));
    EXPECT_TRUE(defaults.value("QMStreamGenres").toStringList().contains("Whale Song"));
    EXPECT_EQ(rows(QMStreamDataSource()), rows(stations));
    EXPECT_TRUE(stations.index(0, 0).data(Qt::ForegroundRole).isValid()) << "the directory stands out";
    EXPECT_FALSE(stations.index(1, 0).data(Qt::ForegroundRole).isValid());

    EXPECT_EQ(stations.searchFor("aNt").data(), "Ant");
    EXPECT_EQ(stations.searchFor("owl.ex").data(), "Owl");
    EXPECT_FALSE(stations.searchFor("whale").isValid());
    EXPECT_TRUE(stations.isOwn(stations.searchFor("owl")));

    stations.removeStream(station("Owl", "Whale Song"));
    stations.removeStream(station("Ant", "Jazz"));
    stations.removeStream(station("Zebra", "Jazz"));
    EXPECT_EQ(rows(stations), QStringList());
    EXPECT_FALSE(defaults.value("QMStreamGenres").toStringList().contains("Whale Song"));
    EXPECT_TRUE(defaults.value("QMStreamGenres").toStringList().contains("Jazz"));
}

} // namespace
