#pragma once

class QMAUWrapper;
class QMSettingsController;
class QWidget;

// Presets of an effect unit as separate files, which contain "params" and "name".

/// Lets the user choose files, and adds their presets to those of the unit.
void importPresets(QWidget *window, QMSettingsController &presets, const QMAUWrapper &unit);

/// Lets the user choose a place, and writes the unit's current settings there.
void exportPreset(QWidget *window, const QMAUWrapper &unit);
