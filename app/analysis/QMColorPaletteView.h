#pragma once

#include "app/analysis/QMColorPalette.h"

#include <QWidget>
#include <optional>

/// A palette as a strip, in which the user adds colours, moves, changes and removes them.
///
/// Left and Right choose one, Ctrl with them moves it, Delete removes it, Space changes it.
class QMColorPaletteView : public QWidget {
    Q_OBJECT
public:
    explicit QMColorPaletteView(QWidget *parent = nullptr);

    const std::optional<QMColorPalette> &colorPalette() const { return _palette; }
    void setColorPalette(const std::optional<QMColorPalette> &palette); ///< none: there is nothing to edit

Q_SIGNALS:
    void edited(); ///< by the user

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
    int _current = -1; ///< point
    bool _dragged = false;
};
