#include "app/analysis/QMColorPaletteView.h"

#include <QColorDialog>
#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

static constexpr double Margin = 15, Reach = 10.1; ///< points
static constexpr double KeyStep = 0.01;

QMColorPaletteView::QMColorPaletteView(QWidget *parent) : QWidget(parent) {
    setAccessibleName(tr("Colors"));
    setFixedHeight(70);
    setFocusPolicy(Qt::StrongFocus);
}

void QMColorPaletteView::setColorPalette(const std::optional<QMColorPalette> &palette) {
    _palette = palette;
    _current = -1;
    update();
}

double QMColorPaletteView::placeOf(double position) const {
    return Margin + position * (width() - 2 * Margin);
}

double QMColorPaletteView::positionAt(double x) const { return (x - Margin) / (width() - 2 * Margin); }

// Drawing

void QMColorPaletteView::paintEvent(QPaintEvent *) {
    if (!_palette)
        return;
    QPainter painter(this);
    const QRectF strip(Margin, 6, width() - 2 * Margin, height() / 2.0 - 6);
    QLinearGradient gradient(strip.topLeft(), strip.topRight());
    for (const auto &[position, color] : _palette->points())
        gradient.setColorAt(position, color);
    painter.fillRect(strip, gradient);
    painter.setRenderHint(QPainter::Antialiasing);
    for (int index = 0; index < int(_palette->points().size()); ++index)
        drawPoint(painter, index);
}

/// Draws a drop whose tip is at the point's place. The selected one has a frame in the selection's colour.
void QMColorPaletteView::drawPoint(QPainter &painter, int index) const {
    const auto &[position, color] = _palette->points()[size_t(index)];
    const QPointF tip(placeOf(position), height() / 2.0 + 2);
    QPainterPath drop(tip);
    drop.lineTo(tip + QPointF(6, 6));
    drop.arcTo(QRectF(tip.x() - 8.5, tip.y() + 3.5, 17, 17), 45, -270);
    drop.closeSubpath();
    const bool isCurrent = index == _current && hasFocus();
    painter.setPen(
        QPen(palette().color(isCurrent ? QPalette::Highlight : QPalette::Mid), isCurrent ? 2.5 : 1));
    painter.setBrush(palette().color(QPalette::Base));
    painter.drawPath(drop);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawEllipse(QRectF(tip.x() - 6, tip.y() + 6, 12, 12));
}

// Editing

void QMColorPaletteView::change() {
    update();
    Q_EMIT edited();
}

void QMColorPaletteView::mousePressEvent(QMouseEvent *event) {
    if (!_palette || event->button() != Qt::LeftButton)
        return;
    _dragged = false;
    const double x = event->position().x();
    const auto &points = _palette->points();
    const auto hit = std::ranges::find_if(points, [&](const QMColorPalette::Point &point) {
        return std::abs(placeOf(point.position) - x) <= Reach;
    });
    _current = int(hit - points.begin());
    if (hit == points.end()) {
        const double position = positionAt(x);
        _current = 0 < position && position < 1 ? _palette->add(position) : -1;
        if (_current >= 0)
            change();
    }
    update();
}

void QMColorPaletteView::moveTo(double position) {
    if (!_palette || !_palette->canMove(_current))
        return;
    _current = _palette->move(_current, position);
    change();
}

void QMColorPaletteView::mouseMoveEvent(QMouseEvent *event) {
    if (!(event->buttons() & Qt::LeftButton))
        return;
    _dragged = true;
    moveTo(positionAt(event->position().x()));
}

void QMColorPaletteView::mouseReleaseEvent(QMouseEvent *) {
    if (!_dragged)
        chooseColor();
}

/// Lets the user choose a colour. The strip shows it at once.
void QMColorPaletteView::chooseColor() {
    if (!_palette || _current < 0)
        return;
    const QColor before = _palette->points()[size_t(_current)].color;
    auto *dialog = new QColorDialog(before, window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    const auto set = [this, index = _current](const QColor &color) {
        _palette->setColor(index, color);
        change();
    };
    connect(dialog, &QColorDialog::currentColorChanged, this, set);
    connect(dialog, &QDialog::rejected, this, [set, before] { set(before); });
    dialog->open();
}

void QMColorPaletteView::remove() {
    if (!_palette || !_palette->canMove(_current))
        return;
    _palette->remove(std::exchange(_current, -1));
    change();
}

void QMColorPaletteView::keyPressEvent(QKeyEvent *event) {
    const int key = event->key(), direction = key == Qt::Key_Left ? -1 : 1;
    if (!_palette)
        return event->ignore();
    if (key == Qt::Key_Left || key == Qt::Key_Right) {
        if (event->modifiers() & Qt::ControlModifier && _current >= 0)
            return moveTo(_palette->points()[size_t(_current)].position + direction * KeyStep);
        _current = std::clamp(_current + direction, 0, int(_palette->points().size()) - 1);
        return update();
    }
    if (key == Qt::Key_Delete || key == Qt::Key_Backspace)
        return remove();
    if (key == Qt::Key_Space)
        return chooseColor();
    event->ignore();
}

#include "moc_QMColorPaletteView.cpp"
