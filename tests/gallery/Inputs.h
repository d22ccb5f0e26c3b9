#pragma once

class QWidget;

void openStudio(); ///< devices as a studio has them

QWidget *deviceChooser();
QWidget *programChooser(); ///< the same with the list of other programs
QWidget *devicePanel();
QWidget *devicePanelOfMicrophone();
