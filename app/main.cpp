#include "app/document/QMSoundDocument.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "app/recording/planned/QMWakeupSchedulerController.h"
#include "app/shell/FileDrops.h"
#include "app/shell/FirstStart.h"
#include "app/shell/Plugs.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/base/QMPasteboard.h"
#include "framework/model/CTempFile.h"
#include "platform/audio/Devices.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"
#include "platform/system/CrashLog.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QUrl>
#include <cstdio>
#include <cstring>

static constexpr double MostSecondsToQuit = 10;

/// What the program was told to open: paths, or the URLs that some desktops give.
static QStringList filesOf(const QStringList &arguments) {
    QList<QUrl> urls;
    for (const QString &argument : arguments)
        urls += QUrl::fromUserInput(argument, QDir::currentPath(), QUrl::AssumeLocalFile);
    return localFiles(urls);
}

static platform::Result<> wakeUps(const QVariantList &dates) {
    return QMWakeupSchedulerController::sharedInstance().setWakeupDates(dates);
}

int main(int argc, char **argv) {
    if (argc == 2 && strcmp(argv[1], "--version") == 0) { // an update asks whether it can run here
        puts(VELMORA_VERSION);
        return 0;
    }
    QMVelmoraApplication application(argc, argv);
    QStringList arguments = QMVelmoraApplication::arguments().mid(1);
    const bool isHidden = arguments.removeAll("--hidden") > 0; // the scheduler helper starts it so
    const QStringList files = filesOf(arguments);
    const FirstStart start;
    if (!start.isThis() && (isHidden || FirstStart::handOver(files)))
        return 0;

#ifndef VELMORA_SANITIZED
    if (const auto watched = platform::startCrashLog(); !watched)
        qCWarning(platform::logger) << "A crash will leave no log:" << watched.error().text;
#endif
    loadPlugs();
    platform::Devices::shared(); // looks for the sound server while the user looks for a file
    platform::async([] { CTempFile::CleanTempFiles(QMSoundDocument::openCopy); });
    QObject::connect(&start, &FirstStart::came, &application, &QMVelmoraApplication::open);
    if (isHidden) {
        QMRecordingScheduler::sharedInstance().startHidden(wakeUps);
    } else {
        application.open(files);
        application.welcome();
        QMRecordingScheduler::sharedInstance().start(wakeUps);
    }

    const int status = QMVelmoraApplication::exec();
    QMPasteboard::sharedInstance().clear();
    if (platform::finishBackground(MostSecondsToQuit))
        return status;
    CTempFile::DestroyTempFiles();
    (void)platform::UserDefaults::standard().synchronize(); // which is logged if it fails
    std::_Exit(status);
}
