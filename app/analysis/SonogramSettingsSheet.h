#pragma once

#include "framework/dialogs/QMGenericModalController.h"

class SonogramParameters;

/// The sheet with a sonogram's settings. Each change takes effect at once.
class SonogramSettingsSheet : public QMGenericModalController {
public:
    /// `rate` is that of the sound. `columns` is the width of a waterfall, which also has a speed, and 0 for
    /// a sonogram.
    SonogramSettingsSheet(SonogramParameters &parameters, double rate, int columns = 0);

private:
    void fillLists();

    SonogramParameters &_parameters;
    const double _rate;
    int _jump = 0; ///< the value for which the lists were filled
};
