#pragma once

#include "platform/desktop/Arrangement.h"
#include "platform/events/Notifications.h"

#include <QToolBar>
#include <functional>
#include <vector>

/// The toolbar of a document's window. The user arranges it for all windows of that kind.
class ArrangedToolBar : public QToolBar {
    Q_OBJECT
public:
    static constexpr auto FlexibleSpace = "NSToolbarFlexibleSpaceItem";
    static constexpr auto Space = "NSToolbarSpaceItem";

    struct Item {
        QString identifier, title;
        QString toolTip = {}, icon = {}, command = {};
        std::function<QWidget *()> make = {}; ///< for what is no plain button, each time it is needed
    };
    /// The key of the user defaults holds the arrangement. Until there is one, the standard items are shown.
    ArrangedToolBar(const QString &key, const QStringList &standard, const std::vector<Item> &items);

    void arrange(); ///< asks the user what should be in it

protected:
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void follow(const platform::Notice &) { fill(); }
    void fill();
    void add(const Item &item);
    void addSpace(bool flexible);

    const std::vector<Item> _items;
    platform::Arrangement _arrangement;
};
