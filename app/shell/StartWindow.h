#pragma once

#include <QMainWindow>

class QVBoxLayout;

/// A window for the time without any document. It has the menus, lists recent files and accepts dropped ones.
/// It closes when a sound opens.
class StartWindow : public QMainWindow {
public:
    StartWindow();

private:
    void addRecentFiles(QVBoxLayout &column) const;
};
