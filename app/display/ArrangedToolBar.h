#pragma once

#include "platform/desktop/Arrangement.h"
#include "platform/events/Notifications.h"

#include <QToolBar>
#include <functional>
#include <vector>

class QMPlaybackController;

/// The toolbar of a document's window. The user arranges it for all windows of that kind.
class ArrangedToolBar : public QToolBar {
    Q_OBJECT
public:
    static constexpr auto FlexibleSpace = "NSToolbarFlexibleSpaceItem";
    static constexpr auto SecondFlexibleSpace = "NSToolbarFlexibleSpaceItem 2";
    static constexpr auto Space = "NSToolbarSpaceItem";

    struct Item {
        QString identifier, title;
        QString toolTip = {}, icon = {}, command = {};
        std::function<void(ArrangedToolBar &bar)> add = {}; ///< adds what is no plain button
    };
    /// The key of the user defaults holds the arrangement. Until there is one, the standard items are shown.
    ArrangedToolBar(const QString &key, const QStringList &standard, const std::vector<Item> &items);

    void arrange(); ///< asks the user what should be in it

    // For what items add:
    void add(const QString &identifier);
    QAction *addButton(const QString &identifier);
    /// Starts and stops the playback, and shows which.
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
