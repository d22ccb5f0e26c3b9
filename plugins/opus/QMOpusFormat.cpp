#include "plugins/opus/QMOpusFormat.h"

#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/FourChars.h"
#include "platform/system/UserDefaults.h"
#include "plugins/opus/OpusTags.h"
#include "plugins/opus/QMOpusReader.h"
#include "plugins/opus/QMOpusWriter.h"
#include "plugins/shared/OggComments.h"

#include <QComboBox>
#include <algorithm>

using platform::UserDefaults;

static constexpr int BitRates[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};

void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMOpusFormat>()); }

std::vector<uint32_t> QMOpusFormat::fileTypes() const { return {platform::fourChars("Opus")}; }

QMSoundFormat::Properties QMOpusFormat::properties() const {
    return {.canMultiChannel = false, .hasSettings = true, .canEditMetadata = true, .maximalChannels = 2};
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
    return tracksMixed(tracks) + movieLost(metadata) + markersLost(metadata) + artworkLost(metadata) +
           clipsLost(tracks) + envelopesLost(tracks);
}

/// What has no key of its own stays, such as the options of the encoder.
platform::Result<> QMOpusFormat::copyWithMetadata(const QVariantMap &metadata, const QString &path,
                                                  const QString &copy, QMProcessing &task) const {
    const auto isOurs = [](const QByteArray &comment) {
        return std::ranges::any_of(OpusTags, [&](const auto &tag) {
            return comment.left(comment.indexOf('=')).compare(tag.second, Qt::CaseInsensitive) == 0;
        });
    };
    const auto change = [&](OggComments comments) {
        std::erase_if(comments, isOurs);
        for (const QByteArray &comment : opusComments(metadata))
            comments.push_back(comment);
        return comments;
    };
    return copyWithComments(path, copy, OpusFileType, change, task);
}
