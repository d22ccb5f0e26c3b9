#include "app/shell/QMVelmoraApplication.h"
#include "tests/support/Application.h"

void loadDocument();

/// Creates the application with support for sound documents. They have no windows unless a test loads that
/// feature.
std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv) {
    auto application = std::make_unique<QMVelmoraApplication>(argc, argv);
    loadDocument();
    return application;
}
