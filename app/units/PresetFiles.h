#pragma once

class QMAUWrapper;
class QMSettingsController;
class QWidget;

// Presets of an effect unit in files of their own, which hold its "params" and a "name".

/// Asks on the window for files, and adds what they hold to the presets of the unit.
void importPresets(QWidget *window, QMSettingsController &presets, const QMAUWrapper &unit);

/// Asks for a place, and writes the unit's settings there as they are now.
void exportPreset(QWidget *window, const QMAUWrapper &unit);
