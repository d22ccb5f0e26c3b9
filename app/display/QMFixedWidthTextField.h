#pragma once

#include <QWidget>

/// A read-out whose digits have one width, in a field that stays as wide as it is: nothing jumps while the
/// numbers change.
class QMFixedWidthTextField : public QWidget {
public:
    /// As wide as that text, and so much larger than others.
    explicit QMFixedWidthTextField(const QString &widest, double size = 1);

    const QString &text() const { return _text; }
    void setText(const QString &text);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString _text;
};
