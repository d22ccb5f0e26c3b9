#pragma once

#include "app/analysis/SonogramPicture.h"
#include "platform/desktop/Settings.h"

/// The settings of a sonogram. The next sonogram begins with the user's latest changes.
///
/// Forms edit "jump", "logFFTSize", "spectrumWindow", "logImageSize", "logScale", "octaves", "gain" and
/// "rangeSteps", which are 5 dB each. They also show "gainText" and "rangeText".
class SonogramParameters : public platform::Settings {
    Q_OBJECT
public:
    /// Loads the latest settings. Most of their keys in the user defaults begin with the prefix, such as
    /// "QMSono"; all sonograms and waterfalls share the scale and the octaves.
    explicit SonogramParameters(const QString &prefix);

    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

    /// The palette's settings, with its dictionary under "palette". Empty if there is none yet.
    const QVariantMap &colors() const { return _colors; }
    void setColors(const QVariantMap &colors);

    SonogramLook look() const;

    /// Returns what files store: the colours, and all settings except "jump" and "spectrumWindow".
    QVariantMap stored() const;
    /// Takes over the settings from a file, for this sonogram only. Returns false without changing anything
    /// if they aren't valid.
    bool take(const QVariantMap &stored);

private:
    struct Parameter {
        QString key, defaultsKey;
        QMetaType::Type type;
        double least, most;
        bool isInFiles = true;
        QVariant checked(const QVariant &value) const;
    };
    void keep(const QString &key, const QVariant &value);
    double number(const QString &key) const { return _values[key].toDouble(); }
    double octaves() const;
    double pixelsFor(double octaves) const;

    const std::vector<Parameter> _parameters;
    QVariantMap _values;
    QVariantMap _colors;
};
