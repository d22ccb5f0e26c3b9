#include <QCursor>
#include <QMenu>
#include <QTest>
#include <QWindow>
#include <gtest/gtest.h>

/// Sends what Qt reports on Wayland after the desktop has moved a menu under the pressed pointer.
TEST(OpeningClick, ChoosesAnEntryOnlyIfThePointerMovesToIt) {
    QWidget document;
    document.show();
    const QPoint clicked(20, 20);
    for (const bool isDragged : {false, true}) {
        QStringList chosen;
        QMenu menu;
        QAction *const cut = menu.addAction("Cut"), *const copy = menu.addAction("Copy");
        QObject::connect(&menu, &QMenu::triggered, [&](QAction *entry) { chosen << entry->text(); });
        const QPoint atCut = menu.actionGeometry(cut).center(), atCopy = menu.actionGeometry(copy).center();
        QCursor::setPos(document.mapToGlobal(clicked));
        QTest::mousePress(document.windowHandle(), Qt::RightButton, {}, clicked);
        menu.popup(document.mapToGlobal(clicked));
        QEnterEvent found(atCut, atCut, menu.mapToGlobal(atCut));
        QCoreApplication::sendEvent(&menu, &found);
        if (isDragged)
            QTest::mouseMove(menu.windowHandle(), atCopy);
        QTest::mouseRelease(menu.windowHandle(), Qt::RightButton, {}, isDragged ? atCopy : atCut);
        EXPECT_EQ(chosen, isDragged ? QStringList("Copy") : QStringList());
    }
}
