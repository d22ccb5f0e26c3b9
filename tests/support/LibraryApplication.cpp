#include "framework/services/DefaultSettings.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Application.h"

#include <QApplication>

/// With the settings that a new user has.
std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv) {
    auto application = std::make_unique<QApplication>(argc, argv);
    registerDefaultSettings(platform::UserDefaults::standard());
    return application;
}
