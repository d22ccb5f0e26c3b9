/*
 * Fills in invented radio stations and opens the sheet that edits one. tuneIn() writes a directory
 * of stations to the cache folder, and personal and favourite ones to the user defaults, in place
 * of what was there. It has to run before anything that reads them is built, as in editStation().
 * unfoldStations() works on the tree of a preferences window that exists already.
 */
#include "tests/gallery/Radio.h"

#include "app/radio/EditStationController.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QStandardPaths>
#include <QTreeView>

static Station station(const char *name, const char *format, const char *bitrate, const char *genre) {
    return {{"stream", name},   {"url", "https://radio.example/live"},
            {"format", format}, {"bitrate", bitrate},
            {"genre", genre},   {"editable", "1"}};
}

// Four names under each of four genres give 16 entries. The texts go into the XML as they are, so
// they must hold no < or &.
static QByteArray listing() {
    QByteArray entries;
    for (const char *genre : {"Ambient", "Classical", "Folk", "News"})
        for (const char *name :
             {"Harbour", "Night Drone", "Old Town", "Radio of a small university in the mountains"})
            entries += QByteArray("<entry><server_name>") + name + "</server_name><genre>" + genre +
                       "</genre><listen_url>http://radio.example/</listen_url><server_type>audio/mpeg"
                       "</server_type><bitrate>128</bitrate></entry>";
    return "<directory>" + entries + "</directory>";
}

void tuneIn() {
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    // The cache folder may not exist yet, and a file cannot be made in it before it does.
    QDir().mkpath(cache);
    (void)platform::writeFile(cache + "/Stations.xml", listing());
    // This station goes into both lists, the personal and the favourite one.
    const Station evening = station("Evening Jazz", "Ogg", "96k", "Jazz");
    platform::UserDefaults::standard().setValue(
        "QMPersonalStations", QVariantMap{{"Jazz", QVariantMap{{"children", QVariantList{evening}}}}});
    platform::UserDefaults::standard().setValue(
        "QMFavoriteStreams", QVariantList{station("Harbour Jazz", "Mp3", "192k", "Jazz"), evening});
}

void unfoldStations(QWidget *preferences) {
    auto *tree = preferences->findChild<QTreeView *>("stations");
    const QModelIndex directory = tree->model()->index(0, 0);
    // A parent is expanded before what lies in it: row 0, its first child, then row 1, whose first
    // child becomes the current one.
    for (const QModelIndex &genre :
         {directory, tree->model()->index(0, 0, directory), tree->model()->index(1, 0)})
        tree->expand(genre);
    tree->setCurrentIndex(tree->model()->index(0, 0, tree->model()->index(1, 0)));
}

QWidget *editStation() {
    tuneIn();
    // The same values as those of the personal station that tuneIn() has stored.
    auto *sheet = new EditStationController(station("Evening Jazz", "Ogg", "96k", "Jazz"));
    sheet->runNonmodal();
    return sheet;
}
