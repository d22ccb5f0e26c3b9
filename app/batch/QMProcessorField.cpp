#include "app/batch/QMProcessorField.h"

#include "app/shell/FileCommands.h"
#include "app/shell/FileDrops.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Forms.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QFileDialog>
#include <QMenu>
#include <QMimeData>
#include <QPainter>

static constexpr int ArrowSide = 32; // points

static void addFormClass() { platform::addFormClass<QMProcessorField>("QMProcessorField"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

QMProcessorField::QMProcessorField(QWidget *parent) : QAbstractButton(parent) {
    setAcceptDrops(true);
    setFocusPolicy(Qt::StrongFocus);
    setMinimumHeight(110);
    connect(this, &QAbstractButton::clicked, this, &QMProcessorField::offerDialogs);
}

void QMProcessorField::setTexts(const QString &text, const QString &explanation) {
    setText(text);
    _explanation = explanation;
    setAccessibleDescription(explanation);
    update();
}

void QMProcessorField::setHovered(bool isHovered) {
    _isHovered = isHovered;
    update();
}

void QMProcessorField::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor highlight = palette().color(QPalette::Highlight);
    const bool isMarked = _isHovered || hasFocus();
    painter.setPen(QPen(isMarked ? highlight : palette().color(QPalette::PlaceholderText), isMarked ? 2 : 1.5,
                        _isHovered ? Qt::SolidLine : Qt::DashLine));
    if (_isHovered) {
        QColor ground = highlight;
        ground.setAlphaF(0.12F);
        painter.setBrush(ground);
    }
    painter.drawRoundedRect(QRectF(rect()).adjusted(2, 2, -2, -2), 8, 8);

    const int line = fontMetrics().height() + 4;
    const int top = (height() - ArrowSide - 2 * line) / 2;
    platform::tintedIcon(":/icons/drop.svg")
        .paint(&painter, {(width() - ArrowSide) / 2, top, ArrowSide, ArrowSide}, Qt::AlignCenter,
               isEnabled() ? QIcon::Normal : QIcon::Disabled);
    const QRect first(8, top + ArrowSide, width() - 16, line);
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(first, Qt::AlignCenter, text());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(first.translated(0, line), Qt::AlignCenter, _explanation);
}

void QMProcessorField::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        click();
    else
        QAbstractButton::keyPressEvent(event);
}

void QMProcessorField::dragEnterEvent(QDragEnterEvent *event) {
    if (localFiles(event->mimeData()->urls()).isEmpty())
        return;
    // The files stay where they are, whatever the file manager would like.
    event->setDropAction(Qt::CopyAction);
    event->accept();
    setHovered(true);
}

void QMProcessorField::dragLeaveEvent(QDragLeaveEvent *) { setHovered(false); }

void QMProcessorField::dropEvent(QDropEvent *event) {
    setHovered(false);
    event->setDropAction(Qt::CopyAction);
    event->accept();
    Q_EMIT filesChosen(localFiles(event->mimeData()->urls()));
}

/// No file dialog offers both.
void QMProcessorField::offerDialogs() {
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("&Files..."), this, [this] { choose(false); });
    menu->addAction(tr("F&older..."), this, [this] { choose(true); });
    menu->popup(mapToGlobal(rect().center()));
}

void QMProcessorField::choose(bool folder) {
    QFileDialog *dialog = soundsDialog(window(), folder ? tr("Choose a Folder") : tr("Choose Files"));
    if (folder)
        dialog->setFileMode(QFileDialog::Directory);
    connect(dialog, &QFileDialog::filesSelected, this, &QMProcessorField::filesChosen);
    dialog->open();
}

#include "moc_QMProcessorField.cpp"
