#pragma once

#include "app/updates/FileDownload.h"
#include "framework/dialogs/QMGenericModalController.h"

/// Shows that the updater is working. The Cancel button cancels that at once.
class UpdateSheet : public QMGenericModalController {
public:
    explicit UpdateSheet(const QString &title);

    /// Returns a function that shows the progress of a download as long as the sheet exists.
    DownloadProgress progress();
    void showOn(QWidget *window);
    /// Call this when the work has ended. Does nothing if the user has closed the sheet before.
    void end();
};
