#include "app/joining/FileListView.h"

#include "app/shell/DropPlace.h"
#include "app/shell/FileDrops.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/Text.h"
#include "platform/desktop/Forms.h"
#include "platform/events/Threads.h"

#include <QClipboard>
#include <QCoreApplication>
#include <QDropEvent>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <algorithm>

static constexpr int Path = Qt::UserRole;

static void addFormClass() { platform::addFormClass<FileListView>("FileListView"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

FileListView::FileListView(QWidget *parent) : OrderedList(parent) {
    setRemovable(tr("Drop sound files here"));
    setWordWrap(false);
    setUniformItemSizes(true);
    setTextElideMode(Qt::ElideMiddle);
    setDragDropMode(DragDrop);
    setDefaultDropAction(Qt::MoveAction);
    setAccessibleName(tr("Files"));
}

void FileListView::paintEvent(QPaintEvent *event) {
    if (count() > 0)
        return OrderedList::paintEvent(event);
    QPainter painter(viewport());
    DropPlace{tr("Drop sound files here")}.paint(painter, *this, viewport()->rect().adjusted(8, 8, -8, -8));
}

QStringList FileListView::paths() const {
    QStringList paths;
    for (int row = 0; row < count(); ++row)
        paths += item(row)->data(Path).toString();
    return paths;
}

/// Inserts sound files. Checking them needs a look into each file, and the disk may have to spin up.
void FileListView::insertFiles(int row, const QStringList &paths) {
    platform::async([list = QPointer(this), row, paths] {
        std::vector<std::pair<QString, std::shared_ptr<const QMSoundFormat>>> sounds;
        for (const QString &path : paths)
            if (const auto format = QMSoundFormatManager::sharedInstance().formatForFile(path))
                sounds.emplace_back(path, format);
        platform::inMainAsync([list, row, sounds] {
            if (!list)
                return;
            const int first = std::min(row, list->count());
            for (int index = 0; const auto &[path, format] : sounds) {
                auto *item = new QListWidgetItem(format->icon(), QFileInfo(path).fileName());
                item->setToolTip(platform::asToolTip(path));
                item->setData(Path, path);
                list->insertItem(first + index++, item);
            }
            list->selectRows(first, int(sounds.size()));
        });
    });
}

// Dropping and pasting

static bool hasFiles(const QMimeData *data) { return data && !localFiles(data->urls()).isEmpty(); }

const platform::CommandTable &FileListView::commands() const {
    static const auto table =
        platform::CommandTable(OrderedList::commands()).add("paste:", &FileListView::paste);
    return table;
}

bool FileListView::validate(platform::CommandItem &item) {
    if (item.command == "paste:")
        return hasFiles(QGuiApplication::clipboard()->mimeData());
    return OrderedList::validate(item);
}

void FileListView::paste() {
    QStringList paths = localFiles(QGuiApplication::clipboard()->mimeData()->urls());
    std::ranges::sort(paths, {}, [](const QString &path) { return QFileInfo(path).fileName(); });
    insertFiles(count(), paths);
}

QStringList FileListView::mimeTypes() const { return OrderedList::mimeTypes() << "text/uri-list"; }

void FileListView::dragEnterEvent(QDragEnterEvent *event) {
    if (event->source() == this || hasFiles(event->mimeData()))
        OrderedList::dragEnterEvent(event);
}

bool FileListView::dropMimeData(int row, const QMimeData *data, Qt::DropAction) {
    QStringList paths = localFiles(data->urls());
    std::ranges::sort(paths,
                      [](const QString &a, const QString &b) { return platform::compareNames(a, b) < 0; });
    insertFiles(row, paths);
    return !paths.isEmpty();
}

#include "moc_FileListView.cpp"
