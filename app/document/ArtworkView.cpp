#include "app/document/ArtworkView.h"

#include "app/shell/FileCommands.h"
#include "app/shell/RecentFiles.h"
#include "framework/formats/Artwork.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/Mnemonics.h"
#include "platform/system/Files.h"

#include <QClipboard>
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QStandardPaths>

static constexpr int Side = 190; // points

static void addFormClass() { platform::addFormClass<ArtworkView>("ArtworkView"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

ArtworkView::ArtworkView() {
    setAccessibleName(tr("Cover"));
    setFixedSize(Side, Side);
    setAcceptDrops(true);
    setFocusPolicy(Qt::StrongFocus);
    setCursor(Qt::PointingHandCursor);
    setAccessibleName(tr("Artwork"));
}

void ArtworkView::showValue(const QVariant &value) {
    _artwork = value.value<QImage>();
    _shown = {};
    update();
}

void ArtworkView::setArtwork(const QImage &artwork) {
    showValue(artwork);
    if (enter)
        enter(artwork);
}

void ArtworkView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const qreal ratio = devicePixelRatioF();
    if (_shown.isNull() && !_artwork.isNull()) {
        _shown = QPixmap::fromImage(
            _artwork.scaled(size() * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        _shown.setDevicePixelRatio(ratio);
    }
    const QSizeF shown = _shown.deviceIndependentSize();
    painter.drawPixmap(QPointF(width() - shown.width(), height() - shown.height()) / 2, _shown);

    QColor line = palette().color(hasFocus() ? QPalette::Highlight : QPalette::WindowText);
    line.setAlphaF(hasFocus() ? 1 : _artwork.isNull() ? 0.35f : 0.15f);
    painter.setPen(
        QPen(line, hasFocus() ? 2 : 1, _artwork.isNull() && !hasFocus() ? Qt::DashLine : Qt::SolidLine));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 3, 3);
    if (!_artwork.isNull())
        return;
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(rect().adjusted(20, 20, -20, -20), int(Qt::AlignCenter) | Qt::TextWordWrap,
                     tr("Drop a picture here, or click to choose one"));
}

void ArtworkView::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint()))
        choose();
}

void ArtworkView::keyPressEvent(QKeyEvent *event) {
    if (event->matches(QKeySequence::Paste))
        paste();
    else if (event->matches(QKeySequence::Copy) && !_artwork.isNull())
        QGuiApplication::clipboard()->setImage(_artwork);
    else if (event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace)
        setArtwork({});
    else if (event->key() == Qt::Key_Space)
        choose();
    else
        QWidget::keyPressEvent(event);
}

void ArtworkView::contextMenuEvent(QContextMenuEvent *event) {
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Choose..."), this, &ArtworkView::choose);
    menu->addAction(tr("Paste"), this, &ArtworkView::paste);
    menu->addAction(tr("Remove"), this, [this] { setArtwork({}); })->setEnabled(!_artwork.isNull());
    platform::addMnemonics(*menu);
    menu->popup(event->globalPos());
}

void ArtworkView::choose() {
    const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    auto *panel =
        new QFileDialog(this, tr("Choose Artwork"), QFileInfo::exists(pictures) ? pictures : recentFolder());
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setOption(QFileDialog::HideNameFilterDetails);
    panel->setFileMode(QFileDialog::ExistingFile);
    const QByteArrayList types = artworkKinds();
    panel->setNameFilter(nameFilter(tr("Pictures"), {types.begin(), types.end()}));
    connect(panel, &QFileDialog::fileSelected, this, &ArtworkView::readFile);
    panel->open();
}

void ArtworkView::paste() { take(*QGuiApplication::clipboard()->mimeData()); }

static QString fileIn(const QMimeData &data) {
    return data.hasUrls() ? data.urls().value(0).toLocalFile() : QString();
}

void ArtworkView::dragEnterEvent(QDragEnterEvent *event) {
    if (event->mimeData()->hasImage() || !fileIn(*event->mimeData()).isEmpty())
        event->acceptProposedAction();
}

void ArtworkView::dropEvent(QDropEvent *event) {
    take(*event->mimeData());
    event->acceptProposedAction();
}

/// Prefers the picture's file, if there is one, because that needn't be encoded again.
void ArtworkView::take(const QMimeData &data) {
    if (const QString path = fileIn(data); !path.isEmpty())
        return readFile(path);
    for (const char *type : {"image/jpeg", "image/png"})
        if (const QImage artwork = artworkFromFile(data.data(type)); !artwork.isNull())
            return setArtwork(artwork);
    if (const auto artwork = data.imageData().value<QImage>(); !artwork.isNull())
        setArtwork(artwork);
}

void ArtworkView::readFile(const QString &path) {
    const auto file = platform::readFile(path);
    if (!file)
        return QMErrorPresenter::presentError(file.error(), window());
    const QImage artwork = artworkFromFile(*file);
    if (artwork.isNull())
        return QMErrorPresenter::showMessage(tr("This file is no picture."), path, window());
    setArtwork(artwork);
}
