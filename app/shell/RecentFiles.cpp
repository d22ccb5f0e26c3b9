#include "app/shell/RecentFiles.h"

#include "platform/base/Text.h"
#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QFileInfo>
#include <QMenu>
#include <QStandardPaths>

using platform::UserDefaults;

static constexpr const char *Key = "QMRecentDocuments";
static constexpr int Most = 10;

QStringList recentFiles() { return UserDefaults::standard().value(Key).toStringList(); }

void noteRecentFile(const QString &path) {
    QStringList paths = recentFiles();
    paths.removeAll(path);
    paths.prepend(path);
    const QStringList latest = paths.mid(0, Most);
    UserDefaults::standard().setValue(Key, QVariantList(latest.begin(), latest.end()));
}

void forgetRecentFiles() { UserDefaults::standard().setValue(Key, {}); }

QString recentFolder() {
    const QStringList paths = recentFiles();
    const QString folder = paths.isEmpty() ? QString() : QFileInfo(paths[0]).path();
    for (const QString &place : {folder, QStandardPaths::writableLocation(QStandardPaths::MusicLocation)})
        if (!place.isEmpty() && QFileInfo(place).isDir())
            return place;
    return QDir::homePath();
}

QStringList recentTitles() {
    const QStringList paths = recentFiles();
    QStringList names;
    for (const QString &path : paths)
        names += QFileInfo(path).fileName();
    QStringList titles = names;
    for (int index = 0; index < paths.size(); ++index)
        if (names.count(names[index]) > 1) // files with the same name need their folders
            titles[index] += " – " + QFileInfo(paths[index]).path();
    return titles;
}

namespace {

class Entries : public QObject {
public:
    explicit Entries(QMenu *menu) : QObject(menu), _menu(menu), _next(menu->actions().value(0)) {
        _line = menu->insertSeparator(_next);
        UserDefaults::standard().observe(this, Key, &Entries::follow);
        show();
    }

private:
    void follow(const platform::Notice &) { show(); }
    void show();

    QMenu *const _menu;
    QAction *const _next;
    QAction *_line = nullptr;
    QList<QAction *> _shown;
};

} // namespace

void Entries::show() {
    qDeleteAll(std::exchange(_shown, {}));
    const QStringList titles = recentTitles();
    for (int index = 0; index < titles.size(); ++index) {
        QAction *entry =
            platform::addCommand(_menu, platform::asTitle(titles[index]), "openRecentDocument:", index);
        _menu->removeAction(entry);
        _menu->insertAction(_line, entry);
        _shown += entry;
    }
}

void showRecentFilesIn(QMenu *menu) { new Entries(menu); }
