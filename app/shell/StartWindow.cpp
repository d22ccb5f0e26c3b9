#include "app/shell/StartWindow.h"

#include "app/shell/Documents.h"
#include "app/shell/FileDrops.h"
#include "app/shell/QMVelmoraApplication.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

StartWindow::StartWindow() {
    setAttribute(Qt::WA_DeleteOnClose);
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    openDroppedFiles(this);

    auto *hint = new QLabel(QMVelmoraApplication::tr("Drop sounds here"));
    hint->setForegroundRole(QPalette::PlaceholderText);
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.6);
    hint->setFont(large);
    auto *open = new QPushButton(QMVelmoraApplication::tr("Open..."));
    connect(open, &QPushButton::clicked, [] { platform::perform({.command = "openDocument:"}); });

    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    column->setSpacing(16);
    column->addStretch();
    column->addWidget(hint, 0, Qt::AlignCenter);
    column->addWidget(open, 0, Qt::AlignCenter);
    column->addStretch();
    resize(720, 420);

    connect(&Documents::shared(), &Documents::currentChanged, this, [this] {
        if (Documents::shared().current())
            close();
    });
}
