#include "app/analysis/QMAnalysisCommands.h"

#include "app/analysis/InBackground.h"
#include "app/analysis/QMSonogramDocument.h"
#include "app/analysis/QMSpectrumChooser.h"
#include "app/analysis/QMSpectrumDocument.h"
#include "app/analysis/QMStatisticsController.h"
#include "app/document/QMSoundDocument.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"

const platform::CommandTable &QMAnalysisCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("waveformStats:", &QMAnalysisCommands::waveformStats)
                                  .add("spectrum:", &QMAnalysisCommands::spectrum)
                                  .add("sonogram:", &QMAnalysisCommands::sonogram);
    return table;
}

void QMAnalysisCommands::waveformStats() { QMStatisticsController::showStatistics(_document); }

void QMAnalysisCommands::sonogram() { QMSonogramDocument::makeSonogramFromDocument(_document); }

void QMAnalysisCommands::spectrum() {
    const auto sound = _document.currentTrack()->sound();
    auto *chooser = new QMSpectrumChooser(sound->quality().rate(), sound->length());
    _document.ask(chooser, [sound](QMSoundDocument &document, const QVariantMap &settings) {
        const SpectrumChoice choice = QMSpectrumChooser::choiceIn(settings);
        const QMSoundData data = sound->data();
        if (data.length() < choice.size)
            return QMErrorPresenter::showMessage(tr("The selected sound is too short."),
                                                 tr("Try selecting a larger piece of sound first."),
                                                 document.window());
        inBackground<Spectrum>(
            document.window(), tr("Analyze sound"),
            [data, selection = sound->selection(), choice](QMProcessing &task) {
                return spectrumOf(data, selection, choice, task);
            },
            [name = tr("Spectrum for '%1'").arg(document.displayName())](QWidget *, const Spectrum &found) {
                QMSpectrumDocument::documentWithSpectrum(found, name);
            });
    });
}
