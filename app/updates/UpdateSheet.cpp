#include "app/updates/UpdateSheet.h"

#include "app/updates/QMUpdater.h"

#include <QLabel>
#include <QPointer>
#include <QProgressBar>

static constexpr int Steps = 1000;

UpdateSheet::UpdateSheet(const QString &title) : QMGenericModalController("UpdateProgress") {
    findChild<QLabel *>("title")->setText(title);
    findChild<QProgressBar *>("progress")->setRange(0, 0); // only shows activity until the progress is known
}

DownloadProgress UpdateSheet::progress() {
    findChild<QProgressBar *>("progress")->setRange(0, Steps);
    return [sheet = QPointer(this)](const QString &sizes, double fraction) {
        if (!sheet)
            return true;
        sheet->findChild<QLabel *>("sizes")->setText(sizes);
        sheet->findChild<QProgressBar *>("progress")->setValue(int(fraction * Steps));
        return false;
    };
}

void UpdateSheet::showOn(QWidget *window) {
    runModalWithParent(window, [](Answer answer) {
        if (answer == Cancelled)
            QMUpdater::sharedInstance().cancel();
    });
}

void UpdateSheet::end() {
    if (isVisible())
        done(OK);
}
