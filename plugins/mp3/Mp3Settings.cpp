#include "plugins/mp3/Mp3Settings.h"

#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/MetadataKeys.h"
#include "platform/system/UserDefaults.h"
#include "plugins/shared/MpegFrames.h"

#include <QComboBox>
#include <QCoreApplication>
#include <cmath>

using platform::UserDefaults;

namespace {

const char Stored[] = "QMMp3Settings";

constexpr int BitRates[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 192, 224, 256, 320};

const QVariantMap defaults = {{key::BitRate, 128},   {key::LameType, 0},       {key::VbrQuality, 4},
                              {key::LameQuality, 2}, {key::JointStereo, true}, {key::TagVersion, "id3v2.3"},
                              {key::LameRate, -2}};
const QVariantMap noArguments = {
    {key::HasLameArguments, false}, {key::LameArguments, ""}, {key::OnlyLameArguments, false}};

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Mp3Settings)
};

/// Settings that also tell the form whether the encoding type uses a bit rate ("showrate") or a quality.
class Settings : public QMFormatSettings {
public:
    QVariant value(const QString &key) const override {
        const bool isVariable = QMFormatSettings::value(EncodingKey).toInt() == Variable;
        if (key == "showrate")
            return !isVariable;
        if (key == "showquality")
            return isVariable;
        return QMFormatSettings::value(key);
    }
    void setValue(const QString &key, const QVariant &value) override {
        QMFormatSettings::setValue(key, value);
        if (key == EncodingKey)
            for (const char *derived : {"showrate", "showquality"})
                Q_EMIT changed(derived);
    }

private:
    static constexpr char EncodingKey[] = "lameencodingtype";
};

void fillLists(const QMFormatController &dialog) {
    auto *bitRates = dialog.findChild<QComboBox *>("bitRates");
    for (const int rate : BitRates)
        bitRates->addItem(Texts::tr("%1 kbit/s").arg(rate), rate);
    auto *rates = dialog.findChild<QComboBox *>("sampleRates");
    rates->addItem(Texts::tr("As it is"), -2);
    for (size_t i = 0; i < Mp3Rates.size(); i++)
        rates->addItem(Texts::tr("%L1 Hz").arg(Mp3Rates[i]), int(i));
    auto *tags = dialog.findChild<QComboBox *>("tagVersions");
    for (const char *version : {"2.4", "2.3", "2.2", "1"})
        tags->addItem(QString("ID3 %1").arg(version), QString("id3v%1").arg(version));
}

/// Returns the nearest bit rate that the dialog offers.
int nearestBitRate(int wanted) {
    return *std::ranges::min_element(BitRates, {}, [&](int rate) { return std::abs(rate - wanted); });
}

QVariantMap storedSettings() { return UserDefaults::standard().value(Stored).toMap(); }

/// Returns the settings whose keys are also in another map.
QVariantMap partOf(const QVariantMap &settings, const QVariantMap &keys) {
    QVariantMap part;
    for (auto key = keys.begin(); key != keys.end(); ++key)
        if (settings.contains(key.key()))
            part[key.key()] = settings[key.key()];
    return part;
}

QVariantMap withoutArguments(QVariantMap settings) {
    for (auto key = noArguments.begin(); key != noArguments.end(); ++key)
        settings.remove(key.key());
    return settings;
}

} // namespace

QStringList mp3EncodingKeys() {
    QStringList keys = defaults.keys();
    keys.removeOne(key::TagVersion);
    return keys;
}

QVariantMap mp3EncodingOf(const MpegFrames &frames) {
    const MpegInfo info = frames.info.value_or(MpegInfo());
    const auto settings = [](Mp3EncodingType type, double bitRate) {
        // Higher rates exist only in other layers, and in frames with a free rate.
        constexpr double Highest = 320;
        return QVariantMap{
            {key::LameType, type},
            {key::BitRate, int(std::lround(std::min(bitRate > 0 ? bitRate : Highest, Highest)))}};
    };
    if (info.method == MpegInfo::Variable && info.vbrQuality) {
        QVariantMap variable = settings(Variable, frames.bitRate);
        variable[key::VbrQuality] = *info.vbrQuality;
        return variable;
    }
    if (frames.haveOneRate && info.method != MpegInfo::Average)
        return settings(Constant, frames.bitRate);
    return settings(Average, info.averageRate ? info.averageRate : frames.busyRate);
}

QVariantMap withMp3Settings(const QVariantMap &metadata) {
    QVariantMap settings = storedSettings();
    settings.insert(metadata);
    return withoutArguments(settings);
}

QVariantMap lameArguments() { return partOf(storedSettings(), noArguments); }

bool editMp3Settings(QVariantMap &metadata) {
    QVariantMap edited = defaults;
    for (const QVariantMap &settings : {noArguments, withMp3Settings(metadata), lameArguments()})
        edited.insert(settings);
    edited[key::BitRate] = nearestBitRate(edited[key::BitRate].toInt());
    QMFormatController dialog("Mp3Settings", std::make_unique<Settings>());
    fillLists(dialog);
    if (!dialog.runModalForPrefs(edited))
        return false;
    if (!edited[key::HasLameArguments].toBool())
        edited[key::OnlyLameArguments] = false; // without arguments, they can't be the only ones
    QVariantMap settings = partOf(edited, defaults);
    settings.insert(partOf(edited, noArguments));
    UserDefaults::standard().setValue(Stored, settings);
    metadata = withoutArguments(edited);
    return true;
}
