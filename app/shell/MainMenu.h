#pragma once

#include <QCoreApplication>
#include <QHash>
#include <QMenuBar>
#include <memory>
#include <vector>

namespace platform {
class CommandTarget;
}

/// The editor's menus. They exist once, and every document window shows them.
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
        OpenRecent = 13, ///< a submenu of File
    };

    explicit MainMenu(platform::CommandTarget *application);

    /// Shows the menus in a bar. A window that has none only gets their keys.
    void showIn(QWidget *barOrWindow) const;
    QMenu *menuForTag(Tag tag) const { return _menus.value(tag); }

    /// Returns the entry with a command, or null if no menu has it.
    QAction *entryOf(const QString &command) const;
    /// Returns the name of that entry's key, or an empty text if it has none.
    QString keyOf(const QString &command) const;

    /// Adds an entry, as QMEditor::createMenuItem describes. If no menu has the place, the entry isn't in any
    /// menu.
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
    /// Invisible entries that mark places: new entries go in front of them.
    QHash<quint32, QAction *> _places;
};
