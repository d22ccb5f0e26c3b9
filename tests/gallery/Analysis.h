/*
 * Declares the windows and dialogs of the analyses; liveWindow() takes the command that opens one.
 */
#pragma once

class QWidget;

QWidget *spectrum();
QWidget *spectrumDialog();
QWidget *spectrumSettings();
QWidget *statistics();
QWidget *sonogram();
QWidget *sonogramSettings();
QWidget *sonogramPalettes();
QWidget *liveWindow(const char *command); ///< hears a few notes
QWidget *waterfallSettings();
