#pragma once

#include <QPointer>
#include <QWidget>

/// A short text that floats over a window, next to the thing that the user drags. It is a child of the
/// window, because some desktops don't let programs place windows of their own.
class QMValueDisplayer : public QWidget {
public:
    /// The alignment says which end of the text, or its middle, is placed at the location.
    explicit QMValueDisplayer(QWidget *window, Qt::Alignment alignment = Qt::AlignHCenter);

    const QString &value() const { return _text; }
    void setValue(const QString &text);
    /// Sets a point of the window. The text always stays inside the window.
    void setLocation(const QPoint &location);

    /// Fades out, and then deletes this widget.
    void release();

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void place();

    const Qt::Alignment _alignment;
    QString _text;
    QPoint _location;
    double _opacity = 1;
};
