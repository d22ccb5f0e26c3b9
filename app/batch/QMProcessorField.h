#pragma once

#include <QAbstractButton>

/// A field on which the user drops files and folders, or which opens a dialog for choosing them.
class QMProcessorField : public QAbstractButton {
    Q_OBJECT
public:
    explicit QMProcessorField(QWidget *parent = nullptr);

    /// Sets two lines of text: what the user can do, and what will happen.
    void setTexts(const QString &text, const QString &explanation);
    QSize sizeHint() const override { return {360, 110}; }

Q_SIGNALS:
    void filesChosen(const QStringList &paths);

protected:
    void paintEvent(QPaintEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void offerDialogs();
    void choose(bool folder);
    void setHovered(bool isHovered);

    QString _explanation;
    bool _isHovered = false; ///< whether files are being dragged over it
};
