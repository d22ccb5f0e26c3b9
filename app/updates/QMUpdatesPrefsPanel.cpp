#include "app/updates/QMUpdatesPrefsPanel.h"

#include "app/updates/QMUpdater.h"
#include "app/updates/UpdateSheet.h"

#include <QPointer>
#include <QPushButton>

QMUpdatesPrefsPanel::QMUpdatesPrefsPanel() : QMBasicPrefsPanel("UpdatesPrefPane") {
    connect(findChild<QPushButton *>("checkNow"), &QPushButton::clicked, this,
            &QMUpdatesPrefsPanel::checkNow);
}

void QMUpdatesPrefsPanel::didSelect() {
    platform::CommandItem check{.command = "checkForUpdates:"};
    findChild<QPushButton *>("checkNow")->setEnabled(QMUpdater::sharedInstance().validate(check));
}

void QMUpdatesPrefsPanel::checkNow() {
    const QPointer sheet(new UpdateSheet(tr("Checking for updates...")));
    sheet->showOn(this);
    const QPointer panel(this);
    QMUpdater::sharedInstance().checkNow([=](const QMUpdater::Result &result, QMUpdater::Outcome outcome) {
        if (sheet)
            sheet->end();
        if (outcome == QMUpdater::NoNewVersion)
            QMUpdater::noNewVersionWithWindow(panel);
        else if (outcome == QMUpdater::Failed)
            QMUpdater::presentError(result, panel);
        else if (outcome == QMUpdater::Found)
            QMUpdater::sharedInstance().askToProceed(result.info, panel, [panel, info = result.info] {
                if (panel)
                    panel->startDownload(info);
            });
    });
}

void QMUpdatesPrefsPanel::startDownload(const VersionInfo &info) {
    const QPointer sheet(new UpdateSheet(tr("Downloading update...")));
    sheet->showOn(this);
    const QPointer panel(this);
    QMUpdater::sharedInstance().download(info, sheet->progress(),
                                         [=](const QMUpdater::Result &result, QMUpdater::Outcome outcome) {
                                             if (sheet)
                                                 sheet->end();
                                             if (outcome == QMUpdater::Failed)
                                                 QMUpdater::presentError(result, panel);
                                             else if (outcome == QMUpdater::Found)
                                                 QMUpdater::sharedInstance().askToInstall(result, panel);
                                         });
}
