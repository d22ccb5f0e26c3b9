#pragma once

#include "platform/desktop/Control.h"

#include <QCoreApplication>
#include <QImage>
#include <QWidget>

class QMimeData;

/// Shows a cover picture, which the user can choose, drop or paste. In a form, its settings key names the
/// picture.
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
    QPixmap _shown; ///< the artwork, scaled to the size at which it is painted
};
