#include "app/shell/QMVelmoraApplication.h"
#include "tests/support/Application.h"

std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv) {
    return std::make_unique<QMVelmoraApplication>(argc, argv);
}
