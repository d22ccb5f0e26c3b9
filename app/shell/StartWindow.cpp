/*
 * Builds the window that is shown while no document is open: a drop area, three buttons and a
 * short list of recent files, stacked in one centred column. The buttons hold no logic of their
 * own. Each one performs a command item, and for a recent file the tag of that item says which one
 * is meant. The window closes, and thereby deletes itself, once the current document has a player.
 */
#include "app/shell/StartWindow.h"

#include "app/shell/Document.h"
#include "app/shell/Documents.h"
#include "app/shell/DropPlace.h"
#include "app/shell/FileDrops.h"
#include "app/shell/QMVelmoraApplication.h"
#include "app/shell/RecentFiles.h"
#include "platform/base/Text.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>
#include <algorithm>

// The item is captured by value, because the caller passes a temporary that is gone long before
// the first click.
static QPushButton *button(const QString &title, const platform::CommandItem &item) {
    auto *button = new QPushButton(title);
    button->setAutoDefault(true); // Return presses it
    QObject::connect(button, &QPushButton::clicked, [item] { platform::perform(item); });
    return button;
}

/// Shows that sounds can be dropped. The whole window accepts them.
class DropHint : public QWidget {
public:
    DropHint() {
        setAccessibleName(_look.text);
        setFixedSize(420, DropPlace::LeastHeight);
    }

protected:
    void paintEvent(QPaintEvent *) override {
        QPainter painter(this);
        _look.paint(painter, *this, rect());
    }

private:
    // Members are initialised before the constructor's body runs, so the body can already read the
    // text for the accessible name.
    const DropPlace _look = {QMVelmoraApplication::tr("Drop sounds here")};
};

StartWindow::StartWindow() {
    // close() therefore also deletes the window: create it with new, and don't use a pointer to it
    // after closing.
    setAttribute(Qt::WA_DeleteOnClose);
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    openDroppedFiles(this);

    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    column->setSpacing(16);
    column->addStretch();
    column->addWidget(new DropHint, 0, Qt::AlignCenter);
    auto *buttons = new QHBoxLayout;
    auto *open = button(QMVelmoraApplication::tr("Open..."), {.command = "openDocument:"});
    // Together with the auto-default set in button(), the focus lets Return press this button
    // right away.
    open->setFocus();
    buttons->addStretch();
    buttons->addWidget(open);
    buttons->addWidget(button(QMVelmoraApplication::tr("&New"), {.command = "newDocument:"}));
    buttons->addWidget(button(QMVelmoraApplication::tr("&Record..."), {.command = "recordSoundToFile:"}));
    buttons->addStretch();
    column->addLayout(buttons);
    addRecentFiles(*column);
    column->addStretch();
    resize(720, 480);

    // Passing this as the context ends the connection with the window, so the lambda can't run on
    // a deleted one.
    connect(&Documents::shared(), &Documents::currentChanged, this, [this] {
        // Stays open behind recorders and batches, which have no player: closing them brings the user back
        // here, and the editor keeps running.
        if (const auto document = Documents::shared().current(); document && document->player())
            close();
    });
}

void StartWindow::addRecentFiles(QVBoxLayout &column) const {
    // Both lists have the same order, so one index finds the title and the path, and also serves
    // as the tag of the command.
    const QStringList paths = recentFiles(), titles = recentTitles();
    if (paths.isEmpty())
        return;
    auto *files = new QVBoxLayout;
    files->setSpacing(0);
    auto *title = new QLabel(QMVelmoraApplication::tr("Recently opened:"));
    title->setForegroundRole(QPalette::PlaceholderText);
    files->addWidget(title, 0, Qt::AlignCenter);
    // Shows six files at most: with nine paths, the tags run from 0 to 5. The explicit int is
    // needed because size() returns a wider type than the literal.
    for (int index = 0; index < std::min<int>(paths.size(), 6); ++index) {
        // Cutting in the middle keeps the start and the end of a long name readable. The tooltip
        // has the whole path.
        const QString name = fontMetrics().elidedText(titles[index], Qt::ElideMiddle, 560);
        QPushButton *file = button(platform::asTitle(name), {.command = "openRecentDocument:", .tag = index});
        file->setFlat(true);
        file->setToolTip(platform::asToolTip(paths[index]));
        files->addWidget(file, 0, Qt::AlignCenter);
    }
    column.addLayout(files);
}
