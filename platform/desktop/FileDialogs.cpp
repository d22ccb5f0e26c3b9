#include "platform/desktop/FileDialogs.h"

#include "platform/desktop/WindowFrames.h"

#include <QApplication>
#include <QEvent>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTreeView>

namespace platform {

namespace {

class Arranger : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *object, QEvent *event) override {
        const bool shows = event->type() == QEvent::Show;
        if ((!shows && event->type() != QEvent::Hide) || event->spontaneous())
            return false;
        if (auto *dialog = qobject_cast<QFileDialog *>(object))
            shows ? arrange(*dialog) : saveFrame(*dialog, Key);
        return false;
    }

private:
    static constexpr const char *Key = "QMFilePanel";

    static void arrange(QFileDialog &dialog) {
        dialog.resize(860, 540);
        restoreFrame(dialog, Key);
        dialog.setAttribute(Qt::WA_Moved, false); // places the dialog over its window
        // Native dialogs of the desktop have none.
        if (auto *files = dialog.findChild<QTreeView *>("treeView")) {
            files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
            files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
            // Qt leaves the list of folders without a name for screen readers.
            dialog.findChild<QLabel *>("lookInLabel")->setBuddy(dialog.findChild<QWidget *>("lookInCombo"));
        }
    }
};

} // namespace

void FilePanel::accept() {
    auto *name = findChild<QLineEdit *>("fileNameEdit"); // native dialogs of the desktop have none
    const QFileInfo file(directory(), name ? name->text() : QString());
    const QRegularExpression ending("\\*\\." + QRegularExpression::escape(file.suffix()) + "\\b",
                                    QRegularExpression::CaseInsensitiveOption);
    const bool hasEnding = !file.suffix().isEmpty() && nameFilters().join(' ').contains(ending);
    if (acceptMode() == AcceptSave && !defaultSuffix().isEmpty() && !file.fileName().isEmpty() &&
        !file.isDir() && !hasEnding)
        name->setText(name->text() + '.' + defaultSuffix());
    QFileDialog::accept();
}

void arrangeFileDialogs() { qApp->installEventFilter(new Arranger(qApp)); }

} // namespace platform
