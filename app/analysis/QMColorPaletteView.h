#pragma once

#include "app/analysis/QMColorPalette.h"

#include <QWidget>
#include <optional>

/// Shows a palette as a strip, in which the user adds, moves, changes and removes colours.
///
/// With the keyboard, Left and Right select a colour, Ctrl with them moves it, Space changes it, and Delete
/// removes it.
class QMColorPaletteView : public QWidget {
    Q_OBJECT
public:
    explicit QMColorPaletteView(QWidget *parent = nullptr);

    const std::optional<QMColorPalette> &colorPalette() const { return _palette; }
    void setColorPalette(const std::optional<QMColorPalette> &palette); ///< nullopt disables editing

Q_SIGNALS:
    void edited(); ///< emitted when the user has changed the palette

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    double placeOf(double position) const;
    double positionAt(double x) const;
    void drawPoint(QPainter &painter, int index) const;
    void moveTo(double position);
    void remove();
    void chooseColor();
    void change();

    std::optional<QMColorPalette> _palette;
    int _current = -1; ///< the index of the selected point
    bool _dragged = false;
};
