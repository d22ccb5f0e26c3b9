#include "app/analysis/SonogramParameters.h"

#include "app/analysis/QMColorPalette.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

using platform::UserDefaults;

static constexpr double RangeStep = 5; ///< dB

/// The height for which the user defaults store the rows per semitone. So the next sonogram or waterfall
/// shows the same octaves, even if its height differs.
static constexpr double StoredRows = 512;

static double rowsPerTone(double rows, double octaves) { return rows / (12 * octaves); }

/// Returns the value in the parameter's type, or an invalid one if it isn't allowed.
QVariant SonogramParameters::Parameter::checked(const QVariant &value) const {
    const double number = value.toDouble();
    if (!platform::isNumber(value) || !(least <= number && number <= most))
        return {};
    QVariant converted = value;
    converted.convert(QMetaType(type));
    return converted;
}

/// "pixels" is the number of rows per semitone.
SonogramParameters::SonogramParameters(const QString &prefix) :
    _parameters{{"jump", prefix + "Jump", QMetaType::Int, 1, 8, false},
                {"spectrumWindow", prefix + "Window", QMetaType::Int, 0, 7, false},
                {"logFFTSize", prefix + "FFTSize", QMetaType::Int, 5, 14},
                {"logImageSize", prefix + "ImageSize", QMetaType::Int, 6, 12},
                {"logScale", "QMLogarithmicScale", QMetaType::Bool, 0, 1},
                {"pixels", "QMPixelsPerTone", QMetaType::Double, 0.01, 1000},
                {"gain", prefix + "Gain", QMetaType::Double, -200, 200},
                {"range", prefix + "Range", QMetaType::Double, 1, 400}} {
    const UserDefaults &defaults = UserDefaults::standard();
    for (const Parameter &parameter : _parameters) {
        const QVariant last = parameter.checked(defaults.value(parameter.defaultsKey));
        _values[parameter.key] = last.isValid() ? last : defaults.defaultValue(parameter.defaultsKey);
    }
    _values["pixels"] = pixelsFor(std::clamp(rowsPerTone(StoredRows, number("pixels")), 3.0, 10.0));
}

double SonogramParameters::pixelsFor(double octaves) const {
    return rowsPerTone(std::exp2(number("logImageSize")), octaves);
}

double SonogramParameters::octaves() const { return pixelsFor(1) / number("pixels"); }

QVariant SonogramParameters::value(const QString &key) const {
    if (key == "octaves")
        return octaves();
    if (key == "rangeSteps")
        return qRound(number("range") / RangeStep);
    if (key == "gainText")
        return tr("%1 dB").arg(std::lround(number("gain")));
    if (key == "rangeText")
        return tr("%1 dB").arg(std::lround(number("range")));
    return _values.value(key);
}

void SonogramParameters::keep(const QString &key, const QVariant &value) {
    const auto parameter = std::ranges::find(_parameters, key, &Parameter::key);
    const QVariant checked = parameter == _parameters.end() ? QVariant() : parameter->checked(value);
    if (!checked.isValid())
        return;
    _values[key] = checked;
    UserDefaults::standard().setValue(parameter->defaultsKey, checked);
}

/// Changes a setting. If the height changes, the number of octaves stays the same.
void SonogramParameters::setValue(const QString &key, const QVariant &value) {
    const double octaves = key == "octaves" ? value.toDouble() : this->octaves();
    if (key == "rangeSteps")
        keep("range", value.toInt() * RangeStep);
    else if (key != "octaves")
        keep(key, value);
    if (key == "octaves" || key == "logImageSize") {
        keep("pixels", rowsPerTone(StoredRows, octaves));
        _values["pixels"] = pixelsFor(octaves);
    }
    Q_EMIT changed({});
}

void SonogramParameters::setColors(const QVariantMap &colors) {
    _colors = colors;
    Q_EMIT changed({});
}

SonogramLook SonogramParameters::look() const {
    const SonogramAnalysis analysis = {.jump = int(std::bit_floor(_values["jump"].toUInt())),
                                       .logSize = _values["logFFTSize"].toInt(),
                                       .window = WindowFunction(_values["spectrumWindow"].toInt()),
                                       .rows = 1 << _values["logImageSize"].toInt(),
                                       .rowsPerTone = _values["logScale"].toBool() ? number("pixels") : 0};
    return {analysis, number("gain"), number("range"), QMColorPalette(_colors["palette"].toMap()).colors()};
}

QVariantMap SonogramParameters::stored() const {
    QVariantMap stored;
    for (const Parameter &parameter : _parameters)
        if (parameter.isInFiles)
            stored[parameter.key] = _values[parameter.key];
    stored["logScale"] = _values["logScale"].toInt();
    stored["colors"] = _colors;
    return stored;
}

bool SonogramParameters::take(const QVariantMap &stored) {
    QVariantMap values = _values;
    for (const Parameter &parameter : _parameters) {
        if (!parameter.isInFiles || !stored.contains(parameter.key))
            continue;
        const QVariant value = parameter.checked(stored[parameter.key]);
        if (!value.isValid())
            return false;
        values[parameter.key] = value;
    }
    _values = values;
    _colors = stored["colors"].toMap();
    Q_EMIT changed({});
    return true;
}

#include "moc_SonogramParameters.cpp"
