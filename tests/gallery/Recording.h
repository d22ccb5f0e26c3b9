#pragma once

class QWidget;

/// The window of a sound that is recorded into.
QWidget *recordPanel();

QWidget *recorderWithPane(int number);
template <char Pane> QWidget *recorder() { return recorderWithPane(Pane - '1'); }
