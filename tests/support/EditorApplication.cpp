#include "app/shell/QMVelmoraApplication.h"
#include "tests/support/Application.h"

void loadDocument();

/// With sounds as documents, which have no windows until a test loads those.
std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv) {
    auto application = std::make_unique<QMVelmoraApplication>(argc, argv);
    loadDocument();
    return application;
}
