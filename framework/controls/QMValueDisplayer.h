#pragma once

#include <QPointer>
#include <QWidget>

/// A short text that floats over a window next to what the user drags. It lies in the window, as a desktop
/// may not let programs place windows of their own.
class QMValueDisplayer : public QWidget {
public:
    /// Which end of the text, or its middle, is put to a location.
    explicit QMValueDisplayer(QWidget *window, Qt::Alignment alignment = Qt::AlignHCenter);

    const QString &value() const { return _text; }
    void setValue(const QString &text);
    /// A point of the window. The text stays inside it.
    void setLocation(const QPoint &location);

    /// Fades away, and is gone.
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
