#include "app/units/QMAudioUnitsHolder.h"

#include "app/units/Effects.h"

#include <QCoreApplication>
#include <algorithm>

using Holders = std::vector<QMAudioUnitsHolder>;

static Holders holdersOf(std::vector<platform::InstalledUnit> units) {
    Holders holders;
    for (platform::InstalledUnit &unit : units)
        holders.push_back({std::move(unit)});
    return holders;
}

/// Searches the list, and then waits for a new one, because the unit may have been installed just now.
template <class Test> static std::optional<QMAudioUnitsHolder> find(const Test &test) {
    for (const auto units : {platform::InstalledUnits::all, platform::InstalledUnits::allWaiting}) {
        const Holders holders = holdersOf(units());
        if (const auto found = std::ranges::find_if(holders, test); found != holders.end())
            return *found;
    }
    return {};
}

Holders QMAudioUnitsHolder::allHolders() { return holdersOf(platform::InstalledUnits::all()); }

std::optional<QMAudioUnitsHolder> QMAudioUnitsHolder::holderForIdentifier(const QString &identifier) {
    return find([&](const QMAudioUnitsHolder &holder) { return holder.identifier() == identifier; });
}

std::optional<QMAudioUnitsHolder> QMAudioUnitsHolder::holderForName(const QString &name,
                                                                    const QString &manufacturer) {
    return find([&](const QMAudioUnitsHolder &holder) {
        return holder.name == name && holder.manufacturer() == manufacturer;
    });
}

std::optional<QMAudioUnitsHolder> QMAudioUnitsHolder::holderForUri(const QString &uri) {
    return find([&](const QMAudioUnitsHolder &holder) { return holder.uri == uri; });
}

QString QMAudioUnitsHolder::kindName() const {
    struct Kind {
        const char *kind, *name;
    };
    static constexpr Kind Kinds[] = {
        {"AllpassPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Allpass")},
        {"AmplifierPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Amplifier")},
        {"BandpassPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Bandpass")},
        {"ChorusPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Chorus")},
        {"CombPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Comb Filter")},
        {"CompressorPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Compressor")},
        {"ConstantPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Constant")},
        {"ConverterPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Converter")},
        {"DelayPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Delay")},
        {"DistortionPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Distortion")},
        {"DynamicsPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Dynamics")},
        {"EQPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Equalizer")},
        {"EnvelopePlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Envelope")},
        {"ExpanderPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Expander")},
        {"FilterPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Filter")},
        {"FlangerPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Flanger")},
        {"FunctionPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Function")},
        {"GatePlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Gate")},
        {"HighpassPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Highpass")},
        {"LimiterPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Limiter")},
        {"LowpassPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Lowpass")},
        {"MixerPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Mixer")},
        {"ModulatorPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Modulator")},
        {"MultiEQPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Equalizer")},
        {"ParaEQPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Equalizer")},
        {"PhaserPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Phaser")},
        {"PitchPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Pitch")},
        {"ReverbPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Reverb")},
        {"SimulatorPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Simulator")},
        {"SpatialPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Spatial")},
        {"SpectralPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Spectral")},
        {"UtilityPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Utility")},
        {"WaveshaperPlugin", QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Waveshaper")},
    };
    const auto known = std::ranges::find_if(Kinds, [&](const Kind &entry) { return kind == entry.kind; });
    return QCoreApplication::translate(
        "QMAudioUnitsHolder",
        known == std::end(Kinds) ? QT_TRANSLATE_NOOP("QMAudioUnitsHolder", "Other") : known->name);
}

QString QMAudioUnitsHolder::identifier() const { return identifierOf(name, manufacturer()); }

QString QMAudioUnitsHolder::prefsIdentifier() const {
    return "QMAUSettings-" + manufacturer() + ':' + name + ":v3";
}
