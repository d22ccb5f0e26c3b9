#include "app/analysis/SonogramSettingsSheet.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/analysis/SonogramParameters.h"

#include <QComboBox>

SonogramSettingsSheet::SonogramSettingsSheet(SonogramParameters &parameters, double rate) :
    QMGenericModalController("SonogramSettings"), _parameters(parameters), _rate(rate) {
    fillWindows(*findChild<QComboBox *>("spectrumWindow"));
    QList<std::pair<QString, int>> highest, heights;
    for (const int jump : {1, 2, 4, 8}) {
        const double kilohertz = rate / 2000 / jump;
        highest.emplaceBack(tr("%1 kHz").arg(kilohertz, 0, 'f', kilohertz < 10 ? 1 : 0), jump);
    }
    for (int exponent = 8; exponent <= 11; ++exponent)
        heights.emplaceBack(tr("%1 rows").arg(1 << exponent), exponent);
    fill(*findChild<QComboBox *>("jump"), highest);
    fill(*findChild<QComboBox *>("logImageSize"), heights);
    fillLists();
    connect(&parameters, &platform::Settings::changed, this, &SonogramSettingsSheet::fillLists);
    bindTo(&parameters);
}

/// The same block tells frequencies apart as finely as the highest one allows.
void SonogramSettingsSheet::fillLists() {
    const int jump = _parameters.value("jump").toInt();
    if (jump == std::exchange(_jump, jump))
        return;
    QList<std::pair<QString, int>> resolutions;
    for (int exponent = 8; exponent <= 14; ++exponent)
        resolutions.emplaceBack(resolutionText(_rate, int64_t(jump) << exponent), exponent);
    fill(*findChild<QComboBox *>("logFFTSize"), resolutions);
}
