#pragma once

class QWidget;

void openStudio(); ///< devices as a studio has them

QWidget *deviceChooser();
QWidget *devicePanel();
QWidget *devicePanelOfMicrophone();
