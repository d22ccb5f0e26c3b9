#pragma once

class QWidget;

QWidget *updateProgress();
QWidget *crashWindow();
