#pragma once

class QWidget;

QWidget *trackEffects();
QWidget *plainUnitWindow();
QWidget *unitWindow();
QWidget *unitRack();
QWidget *emptyRack();
