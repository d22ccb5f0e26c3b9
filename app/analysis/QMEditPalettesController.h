#pragma once

#include "framework/dialogs/QMEditPresetsController.h"

class QMColorPaletteView;

/// The sheet in which the user names and orders the palettes of sonograms, and changes their colours.
class QMEditPalettesController : public QMEditPresetsController {
public:
    QMEditPalettesController();

private:
    void showPalette();
    void takePalette();

    QMColorPaletteView *const _strip;
};
