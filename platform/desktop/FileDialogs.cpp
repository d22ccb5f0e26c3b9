#include "platform/desktop/FileDialogs.h"

#include "platform/desktop/WindowFrames.h"
#include "platform/system/Volumes.h"

#include <QApplication>
#include <QDir>
#include <QEvent>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTreeView>
#include <QUrl>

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
            shows ? arrange(*dialog) : leave(*dialog);
        return false;
    }

private:
    static constexpr const char *Key = "QMFilePanel";

    void arrange(QFileDialog &dialog) {
        dialog.resize(860, 540);
        restoreFrame(dialog, Key);
        dialog.setAttribute(Qt::WA_Moved, false); // places the dialog over its window
        // Native dialogs of the desktop have none.
        if (auto *files = dialog.findChild<QTreeView *>("treeView")) {
            files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
            files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
            // Qt leaves the list of folders without a name for screen readers.
            dialog.findChild<QLabel *>("lookInLabel")->setBuddy(dialog.findChild<QWidget *>("lookInCombo"));
            listDisks(dialog);
        }
    }

    void leave(QFileDialog &dialog) {
        saveFrame(dialog, Key);
        // Qt remembers the places for the dialogs of all programs, also when the disks are away.
        QList<QUrl> places = dialog.sidebarUrls();
        places.removeIf([this](const QUrl &place) { return _disks.contains(place); });
        dialog.setSidebarUrls(places);
    }

    /// Lists the disks that are connected now, such as sticks, beside the user's own places.
    void listDisks(QFileDialog &dialog) {
        const QList<QUrl> places = dialog.sidebarUrls();
        _disks.clear();
        for (const Volume &volume : mountedVolumes())
            if (volume.browsable && volume.local && !QDir::homePath().startsWith(volume.path))
                _disks += QUrl::fromLocalFile(volume.path);
        _disks.removeIf([&](const QUrl &disk) { return places.contains(disk); });
        dialog.setSidebarUrls(places + _disks);
    }

    QList<QUrl> _disks;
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
