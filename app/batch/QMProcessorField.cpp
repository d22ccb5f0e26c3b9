#include "app/batch/QMProcessorField.h"

#include "app/shell/DropPlace.h"
#include "app/shell/FileCommands.h"
#include "app/shell/FileDrops.h"
#include "platform/desktop/Forms.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QFileDialog>
#include <QMenu>
#include <QMimeData>
#include <QPainter>

static void addFormClass() { platform::addFormClass<QMProcessorField>("QMProcessorField"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

QMProcessorField::QMProcessorField(QWidget *parent) : QAbstractButton(parent) {
    setAcceptDrops(true);
    setFocusPolicy(Qt::StrongFocus);
    setMinimumHeight(DropPlace::LeastHeight);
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
    DropPlace{text(), _explanation, hasFocus(), _isHovered}.paint(painter, *this, rect());
}

void QMProcessorField::dragEnterEvent(QDragEnterEvent *event) {
    if (localFiles(event->mimeData()->urls()).isEmpty())
        return;
    // Leaves the files where they are, even if the file manager proposes to move them.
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

/// Offers separate dialogs for files and for folders, because none supports both.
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
