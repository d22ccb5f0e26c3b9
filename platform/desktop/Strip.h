#pragma once

#include "platform/desktop/Arrangement.h"
#include "platform/events/Notifications.h"

#include <QWidget>
#include <functional>

class QHBoxLayout;
class QPushButton;

namespace platform {

/// Large buttons along the lower edge of a window, for fingers. All that they do can be done elsewhere in the
/// window, so there is no strip until the user asks for it: "QMShowStrip" in the user defaults.
class Strip : public QWidget {
public:
    static constexpr auto Space = "space"; ///< the identifier of what takes the room that is left

    struct Item {
        QWidget *widget = nullptr; ///< null: there is none at the moment
        int priority = 0;          ///< where there isn't room for all, the lowest goes first
    };

    using Make = std::function<Item(const QString &identifier)>;

    /// Belongs to the window, which makes room for it. The items are made when the strip is first seen, and
    /// for each reload.
    Strip(QWidget *window, const Arrangement &arrangement, const Make &make);

    /// Makes a button one for strips, of that colour: it doesn't take the focus from what is being typed.
    static QPushButton *dress(QPushButton *button, const QColor &colour = {});

    void reload(); ///< makes the items anew

    /// Asks the user what should be in it.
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
