#include "plugins/opus/QMOpusFormat.h"

#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/CodecBundle.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/services/QMProcessing.h"
#include "plugins/opus/QMOpusReader.h"
#include "plugins/opus/QMOpusWriter.h"
#include "plugins/shared/OggComments.h"

#include <QComboBox>
#include <algorithm>

static constexpr int BitRates[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};

void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMOpusFormat>()); }

QMOpusFormat::QMOpusFormat() :
    QMCodecFormat({.name = "Ogg Opus",
                   .localName = tr("Ogg Opus"),
                   .extensions = {"opus"},
                   .types = {FileType.type},
                   .keepsMarkers = true,
                   .keepsArtwork = true,
                   .canEditMetadata = true,
                   .highestRate = 48000,
                   .maximalChannels = MostChannels,
                   .settings = {{"QMOpusencodingtype", 1}, {key::BitRate, 128}},
                   .settingsForm = "OpusSettings",
                   .settingsKey = "QMOpusSettings",
                   .otherTags = {OwnTexts, TotalTexts, ChapterNotes},
                   .keptExtensions = {"ogg", "oga"}}) {}

std::unique_ptr<QMSoundFormatReader> QMOpusFormat::reader() const { return std::make_unique<QMOpusReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMOpusFormat::writer() const {
    return std::make_unique<QMOpusWriter>(descriptor());
}

std::optional<QVariantMap> QMOpusFormat::metadataForFile(const QString &path) const {
    const std::optional<OggSound> sound = OggSound::read(path);
    if (!sound)
        return {};
    QVariantMap metadata;
    readVorbisComments(sound->comments, rateOf(*sound), metadata, CommentName::Description);
    return metadata;
}

double QMOpusFormat::rateOf(const OggSound &sound) {
    return sound.rate >= 8000 && sound.rate <= 192000 ? sound.rate : 48000;
}

int QMOpusFormat::bitRateNearestTo(int wanted) {
    if (wanted < BitRates[0])
        return 128;
    const int *upper = std::lower_bound(std::begin(BitRates), std::end(BitRates) - 1, wanted);
    if (wanted >= *upper)
        return *upper;
    const int lower = upper[-1];
    return (wanted - lower) * 1.7 > *upper - wanted ? *upper : lower;
}

bool QMOpusFormat::editSettings(QVariantMap &settings) const {
    settings[key::BitRate] = bitRateNearestTo(settings[key::BitRate].toInt());
    QMFormatController dialog(descriptor().settingsForm);
    auto *bitRates = dialog.findChild<QComboBox *>("bitRates");
    for (const int rate : BitRates)
        bitRates->addItem(tr("%1 kbit/s").arg(rate), rate);
    return dialog.runModalForPrefs(settings);
}

platform::Result<> QMOpusFormat::copyWithMetadata(const QVariantMap &metadata, const QString &path,
                                                  const QString &copy, QMProcessing &task) const {
    const auto change = [&](const OggSound &sound) {
        return changedVorbisComments(sound.comments, metadata, rateOf(sound), CommentName::Description);
    };
    return copyWithComments(path, copy, FileType, change,
                            [&](double fraction) { return task.progressTask(fraction); });
}
