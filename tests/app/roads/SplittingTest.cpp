#include "tests/app/roads/Roads.h"

#include <QLineEdit>

TEST_F(Roads, SplitASoundAtItsMarkers) {
    QWidget *window = _document->window();
    for (const char *frame : {"0", "4"}) {
        activate(*window);
        opened("Selection", "Go To...");
        type(QString(frame) + " frames", Qt::Key_Return);
        choose(*window, "Markers", "Add Marker");
    }
    activate(*window);
    QWidget *panel = opened("Markers", "Split According to Markers...");
    type(panel->findChild<QLineEdit *>("fileNameEdit"), path("parts"));
    click(panel, "Split");
    EXPECT_TRUE(comesTrue([&] { return names("parts").size() == 2; }));
    EXPECT_TRUE(comesTrue([&] { return !_document->isExporting(); }));
}
