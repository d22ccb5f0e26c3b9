#include "plugins/opus/QMOpusFormat.h"

#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/FourChars.h"
#include "platform/system/UserDefaults.h"
#include "plugins/opus/QMOpusReader.h"
#include "plugins/opus/QMOpusWriter.h"

#include <QComboBox>
#include <algorithm>

using platform::UserDefaults;

static constexpr int BitRates[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};

void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMOpusFormat>()); }

std::vector<uint32_t> QMOpusFormat::fileTypes() const { return {platform::fourChars("Opus")}; }

QMSoundFormat::Properties QMOpusFormat::properties() const {
    return {.canMultiChannel = false, .hasSettings = true, .maximalChannels = 2};
}

std::unique_ptr<QMSoundFormatReader> QMOpusFormat::reader() const { return std::make_unique<QMOpusReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMOpusFormat::writer() const { return std::make_unique<QMOpusWriter>(); }

int QMOpusFormat::bitRateNearestTo(int wanted) {
    if (wanted < BitRates[0])
        return 128;
    const int *upper = std::lower_bound(std::begin(BitRates), std::end(BitRates) - 1, wanted);
    if (wanted >= *upper)
        return *upper;
    const int lower = upper[-1];
    return (wanted - lower) * 1.7 > *upper - wanted ? *upper : lower;
}

bool QMOpusFormat::settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &) const {
    QVariantMap edited = {{"QMOpusencodingtype", 1}};
    edited.insert(UserDefaults::standard().value("QMOpusSettings").toMap());
    edited.insert(metadata);
    edited["QMBitrate"] = bitRateNearestTo(edited["QMBitrate"].toInt());

    QMFormatController dialog("OpusSettings");
    auto *bitRates = dialog.findChild<QComboBox *>("bitRates");
    for (const int rate : BitRates)
        bitRates->addItem(tr("%1 kbit/s").arg(rate), rate);
    if (!dialog.runModalForPrefs(edited))
        return false;
    UserDefaults::standard().setValue("QMOpusSettings",
                                      QVariantMap{{"QMBitrate", edited["QMBitrate"]},
                                                  {"QMOpusencodingtype", edited["QMOpusencodingtype"]}});
    metadata = edited;
    return true;
}

QStringList QMOpusFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    QStringList reasons;
    if (tracks.size() > 1)
        reasons += tr("All tracks will be mixed into one.");
    return reasons + movieLost(metadata) + markersLost(metadata) + artworkLost(metadata) + clipsLost(tracks) +
           envelopesLost(tracks);
}
