#include "platform/desktop/FileDialogs.h"

#include "tests/support/OwnMounts.h"

#include <QLineEdit>
#include <QTemporaryDir>
#include <QUrl>

namespace {

struct Panel : platform::FilePanel {
    using FilePanel::accept;
};

} // namespace

TEST(FilePanel, GivesAnEndingToNamesWithADot) {
    const QTemporaryDir folder;
    const struct {
        const char *typed, *name;
    } cases[] = {{"Rock", "Rock.pdf"},
                 {"Rock 1.5", "Rock 1.5.pdf"},
                 {"Rock.PNG", "Rock.PNG"},
                 {"Rock.pdf", "Rock.pdf"},
                 {"Dr. No", "Dr. No.pdf"}};
    for (const auto &[typed, name] : cases) {
        Panel panel;
        panel.setOption(QFileDialog::DontUseNativeDialog);
        panel.setDirectory(folder.path());
        panel.setAcceptMode(QFileDialog::AcceptSave);
        panel.setNameFilters({"Page (*.pdf)", "Picture (*.png)"});
        panel.setDefaultSuffix("pdf");
        panel.findChild<QLineEdit *>("fileNameEdit")->setText(typed);
        panel.accept();
        EXPECT_EQ(panel.selectedFiles(), QStringList(folder.filePath(name)));
    }
}

TEST(FilePanel, ListsConnectedDisks) {
    const QTemporaryDir folder;
    withOwnMounts([&] {
        mountDisk(folder.path());
        platform::arrangeFileDialogs();
        Panel panel;
        panel.setOption(QFileDialog::DontUseNativeDialog);
        panel.show();
        const QUrl disk = QUrl::fromLocalFile(folder.path());
        EXPECT_TRUE(panel.sidebarUrls().contains(disk));
        panel.hide();
        EXPECT_FALSE(panel.sidebarUrls().contains(disk)) << "Qt would list it in all programs";
    });
}
