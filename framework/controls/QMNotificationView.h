#pragma once

#include <QWidget>

/// A large message over another view, which stays usable. It is hidden at first.
class QMNotificationView : public QWidget {
public:
    /// Inset is the margin to the edges of the owner, in pixels.
    QMNotificationView(QWidget *owner, int inset, const QString &message = {});

    void setMessage(const QString &message);
    void setFontSize(int pixels); ///< reduced if the message wouldn't fit

protected:
    void paintEvent(QPaintEvent *event) override;
    bool eventFilter(QObject *owner, QEvent *event) override;

private:
    void place();

    const int _inset;
    QString _message;
    int _size = 60;
};
