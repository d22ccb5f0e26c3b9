#pragma once

#include <QMainWindow>

class QVBoxLayout;

/// Stands in for a document while there is none: it has the menus and offers the files opened lately, and
/// others can be dropped on it. It goes when a document has come.
class StartWindow : public QMainWindow {
public:
    StartWindow();

private:
    void addRecentFiles(QVBoxLayout &column) const;
};
