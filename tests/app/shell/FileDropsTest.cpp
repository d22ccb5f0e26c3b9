#include "app/shell/FileDrops.h"

#include "tests/app/shell/Note.h"

#include <QDropEvent>
#include <QMimeData>
#include <QUrl>

TEST(FileDrops, OpenLocalFilesOnly) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.png");
    ASSERT_TRUE(platform::writeFile(path, "a"));
    QWidget window;
    openDroppedFiles(&window);
    const auto takes = [&](const QList<QUrl> &urls) {
        QMimeData data;
        data.setUrls(urls);
        QDragEnterEvent enter({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        enter.ignore();
        QCoreApplication::sendEvent(&window, &enter);
        QDropEvent drop({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        drop.ignore();
        QCoreApplication::sendEvent(&window, &drop);
        return enter.isAccepted() && drop.isAccepted();
    };
    EXPECT_FALSE(takes({QUrl("http://localhost/a.png")}));
    EXPECT_TRUE(takes({QUrl("http://localhost/a.png"), QUrl::fromLocalFile(path)}));
    EXPECT_EQ(answer("OK"), "“a.png” can't be opened.");
}
