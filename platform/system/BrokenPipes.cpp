#include <QCoreApplication>
#include <csignal>

/// Makes writing to a tool, a server or a terminal that has ended return an error, and not end this program.
/// Child processes inherit this setting, unless it is reset for them.
static void ignoreBrokenPipes() { std::signal(SIGPIPE, SIG_IGN); }
Q_COREAPP_STARTUP_FUNCTION(ignoreBrokenPipes)
