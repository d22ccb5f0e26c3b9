#pragma once

class QWidget;

/// Tells the program's version, and the libraries in it with their licenses. Doesn't wait.
void showAbout(QWidget *window);
