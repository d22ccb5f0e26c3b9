#pragma once

class QWidget;

QWidget *repairCentre();
QWidget *trimSilence();
QWidget *simpleWaveform();
QWidget *complexWaveform();
QWidget *generateNoise();
QWidget *generateSilence();
QWidget *insertSilence();
