#include "app/shell/QMVelmoraApplication.h"

#include <QMainWindow>
#include <csignal>

int main(int argc, char **argv) {
    // Tools and network peers that hang up are reported where we write to them.
    std::signal(SIGPIPE, SIG_IGN);

    QMVelmoraApplication application(argc, argv);
    QMainWindow window;
    window.resize(1000, 600);
    window.show();
    return QMVelmoraApplication::exec();
}
