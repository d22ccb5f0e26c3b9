#include "app/generators/QMGenerator.h"

#include "app/generators/QMComplexWaveGenerator.h"
#include "app/generators/QMGeneratorAction.h"
#include "app/generators/QMNoiseGenerators.h"
#include "app/generators/QMWaveGenerator.h"
#include "framework/effects/QMEffectController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QCheckBox>

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(QMGenerator)
};

/// The base of all generators' dialogs.
class QMGeneratorController : public QMEffectController {
public:
    QMGeneratorController(const QString &form, const QString &settingsName, const QMGenerator &generator) :
        QMEffectController(form, settingsName, generator.defaults) {
        setWindowTitle(generator.name);
    }

    void setTrack(const std::shared_ptr<QMTrack> &track) override {
        QMEffectController::setTrack(track);
        _isPlace = track && track->sound()->selection().isEmpty();
        form()->findChild<QCheckBox *>("dursel")->setDisabled(_isPlace);
    }

protected:
    /// Shows "dursel" as off if there is only an insertion point, which has no length. The user's choice
    /// stays in the settings, for the next selection.
    void updateSettings() override {
        if (!_isPlace)
            return;
        form()->findChild<QCheckBox *>("dursel")->setChecked(false);
        form()->findChild<QWidget *>("duration")->setEnabled(true);
    }

private:
    bool _isPlace = false;
};

/// The dialog of a tone, which has a preview.
template <class Tone> class QMToneController : public QMGeneratorController {
public:
    QMToneController(const QString &form, const QString &settingsName, const QMGenerator &generator) :
        QMGeneratorController(form, settingsName, generator),
        _tone(std::make_shared<QMToneGenerator<Tone>>(Tone(generator.defaults), 0)) {}

protected:
    std::shared_ptr<QMEffectSource> preview() override {
        _tone->setRate(rate());
        return _tone;
    }
    void updateSettings() override {
        QMGeneratorController::updateSettings();
        _tone->setSettings(Tone(settings()));
        if (track())
            _tone->setLength(QMGeneratorAction::length(settings(), *track(), track()->sound()->selection()));
    }

private:
    const std::shared_ptr<QMToneGenerator<Tone>> _tone;
};

template <class Controller> auto controller(const QString &form, const QString &settingsName) {
    return [=](const QMGenerator &generator) { return new Controller(form, settingsName, generator); };
}

template <class Tone> std::shared_ptr<QMSoundGenerator> tone(const QVariantMap &settings, int64_t length) {
    return std::make_shared<QMToneGenerator<Tone>>(Tone(settings), length);
}

/// Creates noise. Its deviation is a quarter of the amplitude, so that hardly any peak exceeds the amplitude.
template <class Noise> std::shared_ptr<QMSoundGenerator> noise(const QVariantMap &settings, int64_t length) {
    return std::make_shared<Noise>(length, settings["amplitude"].toDouble() / 100 / 4);
}

} // namespace

static std::vector<QMGenerator> makeGenerators() {
    const QVariantMap toneDefaults = {
        {"type", 0}, {"frequency", 440.0}, {"amplitude", 100.0}, {"duration", 1.0}, {"dursel", false}};
    const QVariantMap noiseDefaults = {{"amplitude", 100.0}, {"duration", 1.0}, {"dursel", false}};
    const auto noiseDialog = [](const QString &settingsName) {
        return controller<QMGeneratorController>("WhiteNoiseGenerator", settingsName);
    };
    const QString silence = Texts::tr("Generate Silence");
    return {
        {"QMWaveGenerator", Texts::tr("Simple Waveform"), Texts::tr("Generate Simple Waveform"), toneDefaults,
         controller<QMToneController<QMWave>>("WaveformGenerator", "QMSimpleWaveformSettings"), tone<QMWave>},
        {"QMComplexWaveGenerator", Texts::tr("Complex Waveform"), Texts::tr("Generate Complex Waveform"),
         QMComplexWave::defaults(),
         controller<QMToneController<QMComplexWave>>("ComplexGenerator", "QMComplexWaveformSettings"),
         tone<QMComplexWave>},
        {"QMWhiteGenerator", Texts::tr("White Noise"), Texts::tr("Generate White Noise"), noiseDefaults,
         noiseDialog("QMWhiteNoiseGenerator"), noise<QMWhiteGenerator>},
        {"QMPinkGenerator", Texts::tr("Pink Noise"), Texts::tr("Generate Pink Noise"), noiseDefaults,
         noiseDialog("QMPinkNoiseGenerator"), noise<QMPinkGenerator>},
        {"QMBrownGenerator", Texts::tr("Brown Noise"), Texts::tr("Generate Brown Noise"), noiseDefaults,
         noiseDialog("QMBrownNoiseGenerator"), noise<QMBrownGenerator>},
        {{},
         silence,
         silence,
         {{"duration", 1.0}, {"dursel", true}},
         controller<QMGeneratorController>("SilenceGenerator", "QMSilenceGenerator")},
    };
}

const QMGenerator *QMGenerator::withName(const QString &className) {
    static const std::vector<QMGenerator> generators = makeGenerators();
    const auto found = std::ranges::find(generators, className, &QMGenerator::className);
    return found == generators.end() ? nullptr : &*found;
}
