#pragma once

#include <QCoreApplication>
#include <memory>

/// Creates the application object of a test program: the editor's own in tests/app, otherwise Qt's.
std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv);

/// Leaves the settings as a new user has them.
void forgetSettings();
