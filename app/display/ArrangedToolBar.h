#pragma once

#include "platform/desktop/Arrangement.h"
#include "platform/events/Notifications.h"

#include <QToolBar>
#include <functional>
#include <vector>

class QMPlaybackController;

/// The toolbar of a document's window. The user arranges it for all windows of that kind together.
class ArrangedToolBar : public QToolBar {
    Q_OBJECT
public:
    static constexpr auto FlexibleSpace = "NSToolbarFlexibleSpaceItem";
    static constexpr auto SecondFlexibleSpace = "NSToolbarFlexibleSpaceItem 2";
    static constexpr auto Space = "NSToolbarSpaceItem";

    struct Item {
        QString identifier, title;
        QString toolTip = {}, icon = {}, command = {};
        /// For an item that isn't a simple button: adds its widgets.
        std::function<void(ArrangedToolBar &bar)> add = {};
    };
    /// Creates a toolbar. The user defaults store its arrangement under the key. Until there is one, the
    /// standard items are shown.
    ArrangedToolBar(const QString &key, const QStringList &standard, const std::vector<Item> &items);

    void arrange(); ///< lets the user choose and order the items

    // Called by items that add themselves:
    void add(const QString &identifier);
    QAction *addButton(const QString &identifier);
    /// Adds a button that starts and stops the playback, and shows which of the two it will do.
    void addPlayButton(const QString &identifier, const QMPlaybackController &playback);

protected:
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void follow(const platform::Notice &) { fill(); }
    void fill();
    void addSpace(bool flexible);

    const std::vector<Item> _items;
    platform::Arrangement _arrangement;
};
