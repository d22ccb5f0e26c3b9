#pragma once

class QWidget;

QWidget *deviceChooser();
QWidget *devicePanel();
QWidget *devicePanelOfMicrophone();
