#pragma once

#include "platform/desktop/Control.h"

#include <QCoreApplication>
#include <QImage>
#include <QWidget>

class QMimeData;

/// A cover picture, which the user chooses, drops or pastes there. Forms may give it the key of one in the
/// settings.
class ArtworkView : public QWidget, public platform::ValueWidget {
    Q_DECLARE_TR_FUNCTIONS(ArtworkView)
public:
    ArtworkView();

    const QImage &artwork() const { return _artwork; }
    void setArtwork(const QImage &artwork);
    void showValue(const QVariant &value) override;

    void choose();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void paste();
    void take(const QMimeData &data);
    void readFile(const QString &path);

    QImage _artwork;
    QPixmap _shown; ///< as large as it is painted
};
