/*
 * Declares the windows with the action palette, filled and empty.
 */
#pragma once

class QWidget;

QWidget *actionPalette();
QWidget *noActions();
