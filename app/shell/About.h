#pragma once

class QWidget;

/// Shows the program's version, and the libraries in it with their licenses. Returns at once.
void showAbout(QWidget *window);
