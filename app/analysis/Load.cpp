#include "app/analysis/QMAnalysisCommands.h"
#include "app/analysis/QMColorPaletteView.h"
#include "app/analysis/QMSonogramDocument.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/Forms.h"

#include <cmath>

/// For sliders that count in steps.
static platform::Converter steps(double size) {
    return {[size](const QVariant &value) { return QVariant(qRound(value.toDouble() / size)); },
            [size](const QVariant &entered) { return QVariant(entered.toDouble() * size); }};
}

void loadAnalysis() {
    QMSoundDocument::addCommands<QMAnalysisCommands>();
    Documents::shared().addOpener(&QMSonogramDocument::openFile);
    platform::addFormClass<QMColorPaletteView>("QMColorPaletteView");
    platform::addConverter("QMStepsOfFive", steps(5));
    platform::addConverter("QMSpectrumRange", steps(0.4));
    platform::addConverter("QMSpectrumRangeText",
                           {[](const QVariant &value) -> QVariant {
                                return QString::number(std::lround(-25 * (value.toDouble() + 2))) + " dB";
                            },
                            {}});
}
