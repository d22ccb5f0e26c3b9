#include "app/document/QMSoundDocument.h"
#include "app/recording/Take.h"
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
#include "platform/desktop/Appearance.h"
#include "platform/events/Threads.h"
#include "platform/system/CrashLog.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QFile>
#include <QUrl>
#include <cstdio>
#include <optional>
#include <string_view>

static constexpr double MostSecondsToQuit = 10;

/// Returns the files to open. Desktops may pass them as paths or as URLs.
static QStringList filesOf(const QStringList &arguments) {
    QList<QUrl> urls;
    for (const QString &argument : arguments)
        urls += QUrl::fromUserInput(argument, QDir::currentPath(), QUrl::AssumeLocalFile);
    return localFiles(urls);
}

static constexpr char Usage[] = "Usage: velmora-pro [FILES...]\n\n"
                                "Opens sound files, films with sound, and documents of Velmora Pro.\n\n"
                                "  --help       shows this text\n"
                                "  --version    shows the version\n"
                                "  --           what follows are files, whatever they are called\n";

/// Handles options that need no window. Returns the program's exit status for them.
static std::optional<int> answerWithoutWindow(int argc, char **argv) {
    if (argc != 2)
        return {};
    const std::string_view argument = argv[1];
    if (argument == "--version") // an update uses this to check whether it runs here
        return puts(VELMORA_VERSION), 0;
    if (argument == "--help" || argument == "-h")
        return fputs(Usage, stdout), 0;
    return {};
}

/// Removes the options from the arguments that Qt has left. Returns the first unknown one, or an empty text.
static QString takeOptions(QStringList &arguments, bool &isHidden) {
    const qsizetype end = arguments.indexOf("--");
    QStringList options = arguments.mid(0, end), files = end < 0 ? QStringList() : arguments.mid(end + 1);
    isHidden = options.removeAll("--hidden") > 0; // used by the scheduler helper
    for (const QString &option : options)
        if (option.startsWith('-') && !QFile::exists(option))
            return option;
    arguments = options + files;
    return {};
}

static platform::Result<> wakeUps(const QVariantList &dates) {
    return QMWakeupSchedulerController::sharedInstance().setWakeupDates(dates);
}

int main(int argc, char **argv) {
    if (const std::optional<int> status = answerWithoutWindow(argc, argv))
        return *status;
    // Palettes and the views of effect units need a desktop that lets programs place and join windows. On
    // Wayland, desktops do so only for programs that speak X11.
    const bool isChosen = qEnvironmentVariableIsSet("QT_QPA_PLATFORM");
    if (!isChosen)
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    // Qt hands it on without quotes. GNOME puts our name into it, and would show a busy pointer for long.
    if (const QByteArray start = qgetenv("DESKTOP_STARTUP_ID"); start.contains(' '))
        qputenv("DESKTOP_STARTUP_ID", '"' + start + '"');
    QMVelmoraApplication application(argc, argv);
    platform::Appearance::shared().followDesktop();
    if (!isChosen)
        qunsetenv("QT_QPA_PLATFORM"); // programs that the editor starts choose for themselves
    QStringList arguments = QMVelmoraApplication::arguments().mid(1);
    bool isHidden = false;
    if (const QString unknown = takeOptions(arguments, isHidden); !unknown.isEmpty()) {
        fprintf(stderr, "velmora-pro: unknown option %s\n\n%s", qPrintable(unknown), Usage);
        return 2;
    }
    const QStringList files = filesOf(arguments);
    FirstStart start;
    if (!start.isThis() && (isHidden || start.handOver(files)))
        return 0;

#ifndef VELMORA_SANITIZED
    if (const auto watched = platform::startCrashLog(); !watched)
        qCWarning(platform::logger) << "A crash will leave no log:" << watched.error().text;
#endif
    loadPlugs();
    platform::Devices::shared(); // connects to the sound server while the user is choosing a file
    platform::async([] { CTempFile::CleanTempFiles(QMSoundDocument::openCopy, Take::titleOfTag); });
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
    (void)platform::UserDefaults::standard().synchronize(); // a failure is logged
    std::_Exit(status);
}
