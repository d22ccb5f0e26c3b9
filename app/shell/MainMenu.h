#pragma once

#include <QCoreApplication>
#include <QHash>
#include <QMenu>
#include <memory>
#include <vector>

class QMenuBar;

namespace platform {
class CommandTarget;
}

/// The menus of the editor. There is one of each, and every document window shows it.
class MainMenu {
    Q_DECLARE_TR_FUNCTIONS(MainMenu)
public:
    enum Tag {
        File = 1,
        Edit = 2,
        View = 3,
        Selection = 4,
        Track = 5,
        Markers = 6,
        Effects = 7,
        Analysis = 8,
        Tools = 9,
        Playback = 11,
        Help = 12,
        OpenRecent = 13, ///< in File
    };

    explicit MainMenu(platform::CommandTarget *application);

    void showIn(QMenuBar *bar) const;
    QMenu *menuForTag(Tag tag) const { return _menus.value(tag); }

    /// The entry that asks for a command. Null: it is in no menu.
    QAction *entryOf(const QString &command) const;
    /// What that calls its key. Empty: it has none.
    QString keyOf(const QString &command) const;

    /// See QMEditor. An entry for a place that is in no menu is in none.
    QAction *createMenuItem(quint32 place, const QString &title, const QString &command,
                            platform::CommandTarget *target);

private:
    struct Entry;
    void addMenus();
    void addMenu(Tag tag, const QString &title, const std::vector<Entry> &entries);
    void fill(int tag, QMenu *menu, const std::vector<Entry> &entries);
    void addCommand(QMenu *menu, const Entry &entry);
    void addHelpItems();

    platform::CommandTarget *const _application;
    std::vector<std::unique_ptr<QMenu>> _bar;
    QHash<int, QMenu *> _menus;
    QHash<quint32, QAction *> _places; ///< entries that are never seen: new ones go in front of them
};
