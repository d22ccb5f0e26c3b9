#pragma once

#include "platform/desktop/Arrangement.h"
#include "platform/events/Notifications.h"

#include <QWidget>
#include <functional>

class QHBoxLayout;
class QPushButton;

namespace platform {

/// A bar of large buttons for touch screens, along the lower edge of a window. Everything in it can also be
/// done elsewhere in the window, so the strip is hidden unless the user turns on "QMShowStrip" in the user
/// defaults.
class Strip : public QWidget {
public:
    static constexpr auto Space = "space"; ///< the identifier of the item that takes the remaining space

    struct Item {
        QWidget *widget = nullptr; ///< null if the item doesn't exist at the moment
        int priority = 0;          ///< if space runs out, items with the lowest priority are hidden first
    };

    using Make = std::function<Item(const QString &identifier)>;

    /// The window becomes the parent, and makes room for the strip. Items are made when the strip is first
    /// shown, and at each reload.
    Strip(QWidget *window, const Arrangement &arrangement, const Make &make);

    /// Makes a button suitable for strips, in that colour. It doesn't take the focus from a field in which
    /// the user types.
    static QPushButton *dress(QPushButton *button, const QColor &colour = {});

    void reload(); ///< makes all items again

    /// Lets the user arrange the items.
    void arrange();

protected:
    bool eventFilter(QObject *window, QEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void follow(const Notice &) { showOrHide(); }
    void followArrangement(const Notice &);
    void showOrHide();
    void place();

    const Arrangement _arrangement;
    const Make _make;
    QHBoxLayout *_layout;
    QList<Item> _items;
};

} // namespace platform
