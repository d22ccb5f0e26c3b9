#include "app/shell/Plugs.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/base/QMPasteboard.h"
#include "framework/model/CTempFile.h"
#include "platform/audio/Devices.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QMainWindow>
#include <csignal>

static constexpr double MostSecondsToQuit = 10;

int main(int argc, char **argv) {
    // Tools and network peers that hang up are reported where we write to them.
    std::signal(SIGPIPE, SIG_IGN);

    QMVelmoraApplication application(argc, argv);
    loadPlugs();
    platform::Devices::shared(); // looks for the sound server while the user looks for a file
    platform::async(CTempFile::CleanTempFiles);

    QMainWindow window;
    application.mainMenu().showIn(window.menuBar());
    window.resize(1000, 600);
    window.show();

    const int status = QMVelmoraApplication::exec();
    QMPasteboard::sharedInstance().clear();
    if (platform::finishBackground(MostSecondsToQuit))
        return status;
    CTempFile::DestroyTempFiles();
    (void)platform::UserDefaults::standard().synchronize(); // which is logged if it fails
    std::_Exit(status);
}
