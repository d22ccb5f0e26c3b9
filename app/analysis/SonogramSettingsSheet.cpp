#include "app/analysis/SonogramSettingsSheet.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/analysis/SonogramParameters.h"
#include "platform/base/Numbers.h"

#include <QComboBox>
#include <QFormLayout>

SonogramSettingsSheet::SonogramSettingsSheet(SonogramParameters &parameters, double rate, int columns) :
    QMGenericModalController("SonogramSettings"), _parameters(parameters), _rate(rate) {
    fillWindows(*findChild<QComboBox *>("spectrumWindow"));
    QList<std::pair<QString, int>> highest, heights;
    for (const int jump : {1, 2, 4, 8}) {
        const double hertz = rate / 2 / jump, kilohertz = hertz / 1000;
        highest.emplaceBack(kilohertz < 1
                                ? tr("%1 Hz").arg(hertz, 0, 'g', 3)
                                : tr("%1 kHz").arg(platform::shownNumber(kilohertz, kilohertz < 10 ? 1 : 0)),
                            jump);
    }
    for (int exponent = 8; exponent <= 11; ++exponent)
        heights.emplaceBack(tr("%1 rows").arg(1 << exponent), exponent);
    QList<std::pair<QString, int>> speeds;
    for (const int speed : {5, 10, 20, 40})
        speeds.emplaceBack(tr("%1 columns a second (%2 s)").arg(speed).arg(columns / speed), speed);
    auto *speed = findChild<QComboBox *>("speed");
    fill(*speed, speeds);
    findChild<QFormLayout *>("rows")->setRowVisible(speed, columns > 0);
    fill(*findChild<QComboBox *>("jump"), highest);
    fill(*findChild<QComboBox *>("logImageSize"), heights);
    fillLists();
    connect(&parameters, &platform::Settings::changed, this, &SonogramSettingsSheet::fillLists);
    bindTo(&parameters);
}

/// Fills the lists. The resolution of a block depends on the highest frequency.
void SonogramSettingsSheet::fillLists() {
    const int jump = _parameters.value("jump").toInt();
    if (jump == std::exchange(_jump, jump))
        return;
    QList<std::pair<QString, int>> resolutions;
    for (int exponent = 8; exponent <= 14; ++exponent)
        resolutions.emplaceBack(resolutionText(_rate, int64_t(jump) << exponent), exponent);
    fill(*findChild<QComboBox *>("logFFTSize"), resolutions);
}
