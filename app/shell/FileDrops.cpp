#include "app/shell/FileDrops.h"

#include "app/shell/Documents.h"

#include <QDropEvent>
#include <QMimeData>
#include <QUrl>
#include <QWidget>

QStringList localFiles(const QList<QUrl> &urls) {
    QStringList paths;
    for (const QUrl &url : urls)
        if (url.isLocalFile())
            paths += url.toLocalFile();
    return paths;
}

namespace {

class Filter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() != QEvent::DragEnter && event->type() != QEvent::Drop)
            return false;
        auto *drop = static_cast<QDropEvent *>(event);
        const QStringList paths = localFiles(drop->mimeData()->urls());
        if (paths.isEmpty())
            return false;
        // Leaves the files where they are, even if the file manager proposes to move them.
        drop->setDropAction(Qt::CopyAction);
        drop->accept();
        if (event->type() == QEvent::Drop)
            Documents::shared().open(paths);
        return true;
    }
};

} // namespace

void openDroppedFiles(QWidget *window) {
    window->setAcceptDrops(true);
    window->installEventFilter(new Filter(window));
}
