#pragma once

#include <QMainWindow>

/// Stands in for a document while there is none: it has the menus, and files can be dropped on it. It goes
/// when a document has come.
class StartWindow : public QMainWindow {
public:
    StartWindow();
};
