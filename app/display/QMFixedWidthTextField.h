#pragma once

#include <QWidget>

/// Shows a changing text without jitter: all digits have the same width, and the field keeps its size.
class QMFixedWidthTextField : public QWidget {
public:
    /// Creates a field as wide as the widest text, with a font that is larger by the factor `size`.
    explicit QMFixedWidthTextField(const QString &widest, double size = 1);

    const QString &text() const { return _text; }
    void setText(const QString &text);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString _text;
};
