#include "tests/gallery/Repair.h"

#include "app/document/QMSoundDocument.h"
#include "app/generators/QMAddSilence.h"
#include "app/repair/QMRepairCentre.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QApplication>
#include <cmath>

/// A quiet chord with a click, which is selected.
static std::shared_ptr<QMSoundDocument> document() {
    std::vector<float> samples(44100);
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = float(0.02 * std::sin(double(i) / 30) + 0.01 * std::sin(double(i) / 11));
    for (size_t i = 0; i < 12; i++)
        samples[22000 + i] += i % 2 ? -0.03F : 0.03F;
    const auto sound =
        QMSound::soundWithData(QMSoundData::store({44100, 4, 1}, samples.data(), int64_t(samples.size())));
    const auto document = QMSoundDocument::documentFromSound(sound, "Record, First Side");
    document->currentTrack()->sound()->setSelection({21900, 22120});
    return document;
}

QWidget *repairCentre() {
    static std::shared_ptr<QMSoundDocument> shown;
    shown = document();
    shown->showWindow();
    QCoreApplication::processEvents();
    auto *palette = new QMRepairCentre;
    palette->setAttribute(Qt::WA_DeleteOnClose);
    palette->show();
    return palette;
}

/// The dialog that a command of the menus opens.
static QWidget *dialogOf(const char *command) {
    platform::perform({.command = command}, document().get());
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible() && qobject_cast<QMSettingsDialog *>(window))
            return window;
    return nullptr;
}

QWidget *trimSilence() { return dialogOf("trimSilence:"); }
QWidget *simpleWaveform() { return dialogOf("waveform:"); }
QWidget *complexWaveform() { return dialogOf("complexWaveform:"); }
QWidget *generateNoise() { return dialogOf("whiteNoise:"); }
QWidget *generateSilence() { return dialogOf("generateSilence:"); }

QWidget *insertSilence() {
    QMSettingsDialog *dialog = QMAddSilence().makeController();
    dialog->runNonmodal();
    return dialog;
}
