#include "app/shell/Plugs.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/events/Threads.h"
#include "tests/driver/Driver.h"

#include <QTemporaryDir>
#include <iostream>
#include <string>

extern "C" const char *__asan_default_options() { return "alloc_dealloc_mismatch=0"; }

/// The editor without a window, for shells and scripts: it reads one command per line, and answers each with
/// a line. Its settings are temporary, but it uses the user's Trash. The exit status is the number of errors.
int main(int argc, char **argv) {
    // Destroyed after main(), because settings are written until the program ends.
    static const QTemporaryDir home;
    for (const char *folder : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
        qputenv(folder, home.path().toUtf8());
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");

    QMVelmoraApplication application(argc, argv);
    QMVelmoraApplication::setQuitOnLastWindowClosed(false);
    loadPlugs();

    int errors = 0;
    {
        Driver driver;
        for (std::string line; std::getline(std::cin, line);)
            if (const QString command = QString::fromStdString(line).trimmed(); !command.isEmpty())
                std::cout << driver.answer(command).toStdString() << std::endl;
        errors = driver.errors();
    }
    platform::finishBackground(10);
    return std::min(errors, 100);
}
