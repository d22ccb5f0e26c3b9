#include <QCoreApplication>
#include <csignal>

/// Who writes to a tool, a server or a terminal that has gone gets an error, and doesn't end as well. A
/// program that is started inherits this, unless whoever starts it sets the signal back.
static void ignoreBrokenPipes() { std::signal(SIGPIPE, SIG_IGN); }
Q_COREAPP_STARTUP_FUNCTION(ignoreBrokenPipes)
