/*
 * Gives self-drawn views their colour updates, label font and faint text, all derived from the
 * view itself.
 */
#include "framework/controls/ViewLooks.h"

#include "platform/system/UserDefaults.h"

#include <QFontInfo>
#include <QWidget>

namespace {

class ColourFollower : public QObject {
public:
    ColourFollower(QWidget *view, const QStringList &keys, const std::function<void()> &redraw) :
        QObject(view), _redraw(redraw) {
        for (const QString &key : keys)
            for (const QString &variant : {key, key + "-Dark"})
                platform::UserDefaults::standard().observe(this, variant, &ColourFollower::follow);
    }

private:
    void follow(const platform::Notice &) { _redraw(); }

    const std::function<void()> _redraw;
};

} // namespace

void followColours(QWidget *view, const QStringList &keys, const std::function<void()> &redraw) {
    // The view is the parent of the follower and deletes it, so the default callback can hold a
    // plain pointer.
    new ColourFollower(view, keys, redraw ? redraw : [view] { view->update(); });
}

QFont labelFont(const QWidget &view) {
    QFont font = view.font();
    // QFontInfo gives the pixel size even of a font set in points. A 13 pixel font becomes 11, and
    // 9 stays 9.
    font.setPixelSize(qMax(9, qRound(QFontInfo(font).pixelSize() * 0.85)));
    return font;
}

QColor faintText(const QWidget &view, float opacity) {
    QColor colour = view.palette().color(QPalette::WindowText);
    colour.setAlphaF(opacity);
    return colour;
}
