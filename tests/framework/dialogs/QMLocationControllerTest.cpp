#include "framework/dialogs/QMLocationController.h"

#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"

#include <QDir>
#include <QFileDialog>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using platform::UserDefaults;
using testing::ElementsAre;

namespace {

class LocationControllerTest : public testing::Test {
protected:
    LocationControllerTest() {
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
        UserDefaults::standard().setValue("QMLocationsList", {});
        for (const char *name : {"a", "b", "c", "d", "e", "f"})
            QDir(_folder.path()).mkdir(name);
    }
    QString folder(const QString &name) const { return _folder.filePath(name); }
    static QStringList favourites() {
        return UserDefaults::standard().value("QMLocationsList").toStringList();
    }
    /// Chooses an entry as a click does.
    void take(const QString &title) {
        const int index = _list.findText(title);
        ASSERT_GE(index, 0);
        _list.setCurrentIndex(index);
        Q_EMIT _list.activated(index);
    }

    QTemporaryDir _folder;
    QMLocationController _list;
};

} // namespace

TEST_F(LocationControllerTest, OffersTheFoldersChosenLately) {
    _list.setOriginal();
    EXPECT_EQ(_list.location(), "");
    for (const char *name : {"a", "b", "c", "d", "e", "a", "f"})
        _list.setLocation(folder(name));
    EXPECT_THAT(favourites(), ElementsAre(folder("c"), folder("d"), folder("e"), folder("a"), folder("f")));
    _list.setLocation(QDir::homePath() + "/");
    EXPECT_EQ(_list.location(), QDir::homePath());
    EXPECT_EQ(favourites().size(), 5) << "the home folder is always there";

    QMLocationController other;
    EXPECT_NE(other.location(), "") << "without an original location there is always a folder";
    EXPECT_GE(other.findText("f"), 0);
    take("Clear Favorites");
    EXPECT_EQ(favourites(), QStringList());
    EXPECT_EQ(_list.location(), QDir::homePath());
}

/// A disk that is missing today may be plugged in again.
TEST_F(LocationControllerTest, KeepsAFolderThatIsMissing) {
    _list.setOriginal();
    _list.setLocation(folder("away"));
    EXPECT_EQ(_list.location(), folder("away"));
    EXPECT_EQ(_list.currentText(), "away (missing)");
    EXPECT_EQ(favourites(), QStringList());
    take("Original Location");
    EXPECT_EQ(_list.location(), "");
    EXPECT_LT(_list.findText("away (missing)"), 0);
}

TEST_F(LocationControllerTest, LetsTheUserChooseAnyOther) {
    QStringList chosen;
    _list.enter = [&](const QVariant &path) {
        chosen += path.toString();
        return true;
    };
    activate(_list);
    _list.setLocation(folder("a"));
    for (const bool accepts : {false, true}) {
        take("Other...");
        auto *dialog = qobject_cast<QFileDialog *>(dialogInFront());
        ASSERT_TRUE(dialog);
        EXPECT_EQ(_list.currentText(), "a");
        dialog->setDirectory(folder("b"));
        dialog->selectFile(folder("b"));
        accepts ? static_cast<QDialog *>(dialog)->accept() : dialog->reject();
        QCoreApplication::processEvents();
    }
    EXPECT_THAT(chosen, ElementsAre(folder("b")));
    EXPECT_EQ(_list.currentText(), "b");
}
