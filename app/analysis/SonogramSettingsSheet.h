#pragma once

#include "framework/dialogs/QMGenericModalController.h"

class SonogramParameters;

/// Where the user changes how a sonogram is made. Each change acts at once.
class SonogramSettingsSheet : public QMGenericModalController {
public:
    /// The rate is that of the sound. A waterfall, which has a speed, is so many columns wide.
    SonogramSettingsSheet(SonogramParameters &parameters, double rate, int columns = 0);

private:
    void fillLists();

    SonogramParameters &_parameters;
    const double _rate;
    int _jump = 0; ///< that the lists were made for
};
