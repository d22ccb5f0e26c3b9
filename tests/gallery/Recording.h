#pragma once

class QWidget;

QWidget *recorderWithPane(int number);
template <char Pane> QWidget *recorder() { return recorderWithPane(Pane - '1'); }
