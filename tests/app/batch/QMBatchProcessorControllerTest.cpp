#include "app/batch/QMBatchProcessorController.h"
#include "app/batch/ActionListView.h"
#include "app/batch/QMBatchProcessorDocument.h"
#include "app/batch/QMProcessorField.h"
#include "app/batch/SelectionActions.h"
#include "app/shell/Documents.h"
#include "framework/effects/QMBatchActionManager.h"
#include "platform/system/Files.h"
#include "tests/app/batch/Files.h"
#include "tests/support/Hands.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QTabWidget>
#include <QTextEdit>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class BatchWindowTest : public FilesTest {
protected:
    static void SetUpTestSuite() {
        FilesTest::SetUpTestSuite();
        static const bool registered = [] {
            QMBatchActionManager::sharedInstance().registerAction<QMSetSelectionAction>();
            QMBatchActionManager::sharedInstance().registerAction<QMCropAction>();
            return true;
        }();
        (void)registered;
    }
    BatchWindowTest() { open(); }
    ~BatchWindowTest() override {
        for (const auto &document : std::vector(Documents::shared().all()))
            document->close();
    }

    void open() {
        QMBatchProcessorDocument::newBatchProcessor();
        document = std::static_pointer_cast<QMBatchProcessorDocument>(Documents::shared().all().back());
        activate(*document->window());
        actions = document->window()->findChild<ActionListView *>();
    }
    void add(const QString &title) {
        for (QAction *entry : document->window()->findChild<QPushButton *>("add")->menu()->actions())
            if (entry->text().remove('&') == title)
                return entry->trigger();
        ADD_FAILURE() << title.toStdString();
    }
    std::vector<std::string> names() const {
        std::vector<std::string> names;
        for (const auto &action : document->processor().actions)
            names.push_back(action->name().toStdString());
        return names;
    }
    /// Drops files on the window and waits until they have been processed.
    void process(const QStringList &paths) {
        Q_EMIT document->window()->findChild<QMProcessorField *>()->filesChosen(paths);
        do
            QCoreApplication::processEvents();
        while (platform::waitForBackground());
    }

    std::shared_ptr<QMBatchProcessorDocument> document;
    ActionListView *actions;
};

} // namespace

TEST_F(BatchWindowTest, TakesActionsAndPutsThemInOrder) {
    EXPECT_FALSE(document->isEdited());
    add("Set Selection...");
    type(dialogInFront()->findChild<QDoubleSpinBox *>("duration"), "2.5");
    click(dialogInFront(), "OK");
    add("Crop Selection");
    EXPECT_FALSE(dialogInFront());
    EXPECT_TRUE(document->isEdited());
    EXPECT_THAT(names(), ElementsAre("Select 2.5 seconds from start", "Crop Selection"));
    actions->moveUp();
    EXPECT_THAT(names(), ElementsAre("Crop Selection", "Select 2.5 seconds from start"));

    // Actions that are dragged to another window are copied.
    actions->selectAll();
    const std::unique_ptr<QMimeData> dragged(
        actions->model()->mimeData(actions->selectionModel()->selectedIndexes()));
    const auto first = document;
    open();
    const QPoint place = actions->viewport()->rect().center();
    const Qt::DropActions possible = Qt::CopyAction | Qt::MoveAction;
    QDragEnterEvent enter(place, possible, dragged.get(), Qt::LeftButton, Qt::ShiftModifier);
    QCoreApplication::sendEvent(actions->viewport(), &enter);
    QDropEvent drop(place, possible, dragged.get(), Qt::LeftButton, Qt::ShiftModifier);
    QCoreApplication::sendEvent(actions->viewport(), &drop);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction) << "or else the first window would remove them";
    EXPECT_THAT(names(), ElementsAre("Crop Selection", "Select 2.5 seconds from start"));
    EXPECT_NE(document->processor().actions[1], first->processor().actions[1]);

    platform::CommandItem remove = {.command = "clear:"};
    actions->selectRows(0, 1);
    QTest::keyClick(actions, Qt::Key_Delete);
    EXPECT_THAT(names(), ElementsAre("Select 2.5 seconds from start"));
    actions->clearSelection();
    EXPECT_EQ(platform::commandState(remove, actions), platform::CommandState::Disabled);
    EXPECT_EQ(first->processor().actions.size(), 2U);
}

TEST_F(BatchWindowTest, WorksOnWhatIsDroppedAndIsSavedForTheNextTime) {
    write("a.wav", 5);
    document->window()->findChild<QTabWidget *>()->setCurrentIndex(1);
    click(document->window(), "Rename to:");
    // The field still has the focus when the batch begins.
    type(document->window()->findChild<QLineEdit *>("newName"), "%name!");
    process({path("a.wav")});
    EXPECT_THAT(names(), ElementsAre());
    EXPECT_EQ(FilesTest::names(), (QStringList{"a!.wav", "a.wav"}));
    EXPECT_FALSE(dialogInFront());

    process({path("nothing.wav")});
    ASSERT_TRUE(dialogInFront());
    EXPECT_TRUE(dialogInFront()->findChild<QTextEdit *>()->toPlainText().contains("There is no such file."));
    click(dialogInFront(), "Close");

    document->save(path("batch.velbatch"), Document::SaveKind::SaveAs);
    do
        QCoreApplication::processEvents();
    while (platform::waitForBackground());
    EXPECT_FALSE(document->isEdited());
    document->close();
    const auto again = std::dynamic_pointer_cast<QMBatchProcessorDocument>(
        QMBatchProcessorDocument::openFile(path("batch.velbatch")));
    ASSERT_TRUE(again);
    EXPECT_EQ(again->processor().newName, "%name!");
    EXPECT_FALSE(again->isEdited());

    ASSERT_TRUE(platform::writeFile(path("damaged.velbatch"), "bplist00"));
    EXPECT_FALSE(QMBatchProcessorDocument::openFile(path("damaged.velbatch")));
    click(dialogInFront(), "OK");
}
