#pragma once

#include <QWidget>

/// A large notice over another view, which stays usable. Hidden at first.
class QMNotificationView : public QWidget {
public:
    /// Inset: how much of the owner stays free around it.
    QMNotificationView(QWidget *owner, int inset, const QString &message = {});

    void setMessage(const QString &message);
    void setFontSize(int pixels); ///< smaller where the message wouldn't fit

protected:
    void paintEvent(QPaintEvent *event) override;
    bool eventFilter(QObject *owner, QEvent *event) override;

private:
    void place();

    const int _inset;
    QString _message;
    int _size = 60;
};
