/*
 * Learns a noise from the selected sound, and edits the user defaults for noise reduction.
 * sampleNoise pulls the selection through a QMNoiseLearner in the background, then stores the
 * profile in QMLearnedNoiseAction::learned on the main thread and shows a message. The settings
 * dialog works on copies of three defaults, which are written back on OK. QMDenoising and
 * QMDenoisingEffect::usual read them when they run, so existing QMDenoising objects keep their old
 * strength and width.
 */
#include "app/equalizers/QMDenoisingCommands.h"

#include "app/display/QMSoundView.h"
#include "app/document/QMSoundDocument.h"
#include "app/equalizers/DenoisingActions.h"
#include "app/equalizers/QMNoiseLearner.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/controls/QMNotificationView.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QTimer>

using platform::CommandTable;
using platform::UserDefaults;

const CommandTable &QMDenoisingCommands::commands() const {
    static const CommandTable table = CommandTable().add("sampleNoise:", &QMDenoisingCommands::sampleNoise);
    return table;
}

/// Shows a message over the waveform for a moment.
static void tell(const QMSoundDocument &document, const QMTrack &track, const QString &message) {
    // Without a window there is nowhere to show the message, but the noise is learned all the
    // same.
    if (!document.window())
        return;
    for (QMSoundView *view : document.window()->findChildren<QMSoundView *>()) {
        if (view->sound() != track.sound() || !view->isVisible())
            continue;
        auto *notice = new QMNotificationView(view, 5, message);
        notice->show();
        // With the notice as receiver, the timer does nothing if the notice has been destroyed
        // before.
        QTimer::singleShot(1500, notice, &QObject::deleteLater);
    }
}

void QMDenoisingCommands::sampleNoise() {
    // The shared pointer keeps the document alive until the background task is done. The command
    // object itself isn't captured.
    const auto learn = [document = _document.shared_from_this()](const std::shared_ptr<QMTrack> &track,
                                                                 const QMSoundSelection &selected,
                                                                 QMProcessing &task) -> platform::Result<> {
        const auto learner = std::make_shared<QMNoiseLearner>();
        learner->readFrom(QMSoundReader::readSound(track->sound(), rangeForEffect(*track, selected)));
        // A failure returns here, before `learned` is touched, so the previous noise remains
        // available.
        if (const platform::Result<> heard = learner->pullToExhaustion(task); !heard)
            return heard;
        // Captures by reference, which relies on inMain finishing the block before it returns.
        platform::inMain([&] {
            // If there was no sound, the profile is nullopt and replaces a noise learned earlier.
            QMLearnedNoiseAction::learned = learner->profile();
            tell(static_cast<QMSoundDocument &>(*document), *track,
                 QMLearnedNoiseAction::learned ? tr("Noise learned") : tr("There is no sound"));
        });
        return {};
    };
    _document.editInBackground(_document.currentTrack(), tr("Sample Noise"), learn);
}

const CommandTable &QMDenoisingSettings::commands() const {
    static const CommandTable table = CommandTable().add("settings:", &QMDenoisingSettings::settings);
    return table;
}

void QMDenoisingSettings::settings() {
    QVariantMap settings;
    for (const char *key : {"QMDenoisingSensitivity", "QMDenoisingType", "QMDenoisingAlgorithm"})
        settings[key] = UserDefaults::standard().value(key);
    auto *dialog = new QMSettingsDialog("DenoisingSettings", {}, settings);
    dialog->findChild<QMDisplaySlider *>("sensitivity")->setDisplay([](double strength) {
        return tr("%1 %").arg(strength);
    });
    dialog->runModalWithParent(QApplication::activeWindow(), [dialog](int answer) {
        if (answer != QMSettingsDialog::OK)
            return;
        const QVariantMap chosen = dialog->settings();
        // Values are stored as whole numbers, as their readers expect: the type is tested for
        // being nonzero, and the algorithm for being 1.
        for (auto setting = chosen.begin(); setting != chosen.end(); ++setting)
            UserDefaults::standard().setValue(setting.key(), setting.value().toInt());
    });
}
