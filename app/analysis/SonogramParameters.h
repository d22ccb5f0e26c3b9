#pragma once

#include "app/analysis/SonogramPicture.h"
#include "platform/desktop/Settings.h"

/// How a sonogram is made and shown. What the user changes here is what the next one begins with.
///
/// Forms use "jump", "logFFTSize", "spectrumWindow", "logImageSize", "logScale", "octaves", "gain" and
/// "rangeSteps" of 5 dB, and read "gainText" and "rangeText".
class SonogramParameters : public platform::Settings {
    Q_OBJECT
public:
    /// With the last ones. The prefix is that of their keys in the user defaults: "QMSono".
    explicit SonogramParameters(const QString &prefix);

    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

    /// The palette's settings: "palette" with its dictionary. Empty: it has none yet.
    const QVariantMap &colors() const { return _colors; }
    void setColors(const QVariantMap &colors);

    SonogramLook look() const;

    /// What files keep: all but "jump" and "spectrumWindow", and "colors".
    QVariantMap stored() const;
    /// Takes over what a file kept, for this sonogram alone. No: it makes no sense, and nothing has changed.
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
