#pragma once

#include "app/updates/FileDownload.h"
#include "framework/dialogs/QMGenericModalController.h"

/// Shows that the updater is at work. Cancel ends that at once.
class UpdateSheet : public QMGenericModalController {
public:
    explicit UpdateSheet(const QString &title);

    /// Shows how far a download is, as long as the sheet is there.
    DownloadProgress progress();
    void showOn(QWidget *window);
    /// The work has ended. Nothing happens if the user was faster.
    void end();
};
