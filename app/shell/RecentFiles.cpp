#include "app/shell/RecentFiles.h"

#include "platform/desktop/Commands.h"
#include "platform/system/UserDefaults.h"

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
    return QFileInfo(folder).isDir() ? folder
                                     : QStandardPaths::writableLocation(QStandardPaths::MusicLocation);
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
    const QStringList paths = recentFiles();
    QStringList names;
    for (const QString &path : paths)
        names += QFileInfo(path).fileName();
    for (int index = 0; index < paths.size(); ++index) {
        QString title = names[index];
        if (names.count(title) > 1) // only their folders tell them apart
            title += " – " + QFileInfo(paths[index]).path();
        QAction *entry = platform::addCommand(_menu, title.replace('&', "&&"), "openRecentDocument:", index);
        _menu->removeAction(entry);
        _menu->insertAction(_line, entry);
        _shown += entry;
    }
}

void showRecentFilesIn(QMenu *menu) { new Entries(menu); }
