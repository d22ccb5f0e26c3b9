#include "app/document/EffectCommand.h"
#include "app/generators/QMAddSilence.h"
#include "app/generators/QMComplexWaveGenerator.h"
#include "app/generators/QMGeneratorAction.h"
#include "app/generators/QMNoiseGenerators.h"
#include "app/generators/QMWaveGenerator.h"
#include "framework/effects/QMEffectController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/base/FourChars.h"

#include <QCheckBox>
#include <QMenu>

using Generator = QMGeneratorAction::Generator;

static constexpr uint32_t Place = platform::fourChars("newg");

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Generators)
};

/// The dialog of any of them.
class QMGeneratorController : public QMEffectController {
public:
    QMGeneratorController(const QString &form, const QString &settingsName, const Generator &generator) :
        QMEffectController(form, settingsName, generator.defaults) {
        setWindowTitle(generator.name);
    }

    void setTrack(const std::shared_ptr<QMTrack> &track) override {
        QMEffectController::setTrack(track);
        _isPlace = track && track->sound()->selection().isEmpty();
        form()->findChild<QCheckBox *>("dursel")->setDisabled(_isPlace);
    }

protected:
    /// The sound can't be as long as a place.
    void updateSettings() override {
        QVariantMap changed = settings();
        if (_isPlace && changed["dursel"].toBool()) {
            changed["dursel"] = false;
            doSetSettings(changed);
        }
    }

private:
    bool _isPlace = false;
};

/// That of a tone, which can be heard.
template <class Tone> class QMToneController : public QMGeneratorController {
public:
    QMToneController(const QString &form, const QString &settingsName, const Generator &generator) :
        QMGeneratorController(form, settingsName, generator),
        _preview(std::make_shared<QMToneGenerator<Tone>>(Tone(generator.defaults), 0)) {}

    void setTrack(const std::shared_ptr<QMTrack> &track) override {
        QMGeneratorController::setTrack(track);
        if (!track)
            return;
        _preview->setRate(track->sound()->quality().rate());
        setPlayerWithSource(_preview);
    }

protected:
    void updateSettings() override {
        QMGeneratorController::updateSettings();
        _preview->setSettings(Tone(settings()));
        if (track())
            _preview->setLength(
                QMGeneratorAction::length(settings(), *track(), track()->sound()->selection()));
    }

private:
    const std::shared_ptr<QMToneGenerator<Tone>> _preview;
};

template <class Controller> auto controller(const QString &form, const QString &settingsName) {
    return [=](const Generator &generator) { return new Controller(form, settingsName, generator); };
}

template <class Tone> std::shared_ptr<QMSoundGenerator> tone(const QVariantMap &settings, int64_t length) {
    return std::make_shared<QMToneGenerator<Tone>>(Tone(settings), length);
}

/// Its deviation is a quarter of the amplitude: so hardly any peak is higher.
template <class Noise> std::shared_ptr<QMSoundGenerator> noise(const QVariantMap &settings, int64_t length) {
    return std::make_shared<Noise>(length, settings["amplitude"].toDouble() / 100 / 4);
}

/// Favourites know them all by one selector, and by the names of their classes.
void add(QMenu *menu, const QString &command, const QString &className, const Generator &generator) {
    EffectCommand::add({.command = command,
                        .target = "object:QMGeneratorPlug",
                        .selector = "applyGenerator:settings:taskName:",
                        .menu = menu,
                        .variant = className},
                       [=] { return std::make_shared<QMGeneratorAction>(generator); });
}

} // namespace

static void addTones(QMenu *menu) {
    const QVariantMap simple = {
        {"type", 0}, {"frequency", 440.0}, {"amplitude", 100.0}, {"duration", 1.0}, {"dursel", false}};
    add(menu, "waveform:", "QMWaveGenerator",
        {Texts::tr("Simple Waveform"), Texts::tr("Generate Simple Waveform"), simple,
         controller<QMToneController<QMWave>>("WaveformGenerator", "QMSimpleWaveformSettings"),
         tone<QMWave>});
    add(menu, "complexWaveform:", "QMComplexWaveGenerator",
        {Texts::tr("Complex Waveform"), Texts::tr("Generate Complex Waveform"), QMComplexWave::defaults(),
         controller<QMToneController<QMComplexWave>>("ComplexGenerator", "QMComplexWaveformSettings"),
         tone<QMComplexWave>});
}

static void addNoises(QMenu *menu) {
    const QVariantMap defaults = {{"amplitude", 100.0}, {"duration", 1.0}, {"dursel", false}};
    const auto dialog = [](const QString &settingsName) {
        return controller<QMGeneratorController>("WhiteNoiseGenerator", settingsName);
    };
    add(menu, "whiteNoise:", "QMWhiteGenerator",
        {Texts::tr("White Noise"), Texts::tr("Generate White Noise"), defaults,
         dialog("QMWhiteNoiseGenerator"), noise<QMWhiteGenerator>});
    add(menu, "pinkNoise:", "QMPinkGenerator",
        {Texts::tr("Pink Noise"), Texts::tr("Generate Pink Noise"), defaults, dialog("QMPinkNoiseGenerator"),
         noise<QMPinkGenerator>});
    add(menu, "brownNoise:", "QMBrownGenerator",
        {Texts::tr("Brown Noise"), Texts::tr("Generate Brown Noise"), defaults,
         dialog("QMBrownNoiseGenerator"), noise<QMBrownGenerator>});
}

void loadGenerators() {
    QMenu *menu = EffectCommand::submenu(Place, Texts::tr("Generators"));
    addTones(menu);
    menu->addSeparator();
    addNoises(menu);

    const QString name = Texts::tr("Generate Silence");
    const Generator silence = {name,
                               name,
                               {{"duration", 1.0}, {"dursel", true}},
                               controller<QMGeneratorController>("SilenceGenerator", "QMSilenceGenerator")};
    EffectCommand::add({"generateSilence:", "object:QMGeneratorPlug", "applySilenceToFront:", Place},
                       [=] { return std::make_shared<QMGeneratorAction>(silence); });
    QMBatchActionManager::sharedInstance().registerAction<QMAddSilence>();
}
