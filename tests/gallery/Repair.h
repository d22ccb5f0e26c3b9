#pragma once

class QWidget;

QWidget *repairCentre();
QWidget *trimSilence();
QWidget *simpleWaveform();
QWidget *complexWaveform();
QWidget *whiteNoise();
QWidget *generateSilence();
QWidget *insertSilence();
