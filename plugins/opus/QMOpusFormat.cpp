#include "plugins/opus/QMOpusFormat.h"

#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/FourChars.h"
#include "plugins/opus/OpusTags.h"
#include "plugins/opus/QMOpusReader.h"
#include "plugins/opus/QMOpusWriter.h"
#include "plugins/shared/OggComments.h"

#include <QComboBox>
#include <algorithm>

static constexpr int BitRates[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};

/// Null: a comment that is no tag of ours.
static const char *keyOf(const QByteArray &comment) {
    const QByteArray name = comment.left(comment.indexOf('='));
    const auto tag = std::ranges::find_if(
        OpusTags, [&](const auto &tag) { return name.compare(tag.second, Qt::CaseInsensitive) == 0; });
    return tag == std::end(OpusTags) ? nullptr : tag->first;
}

void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMOpusFormat>()); }

QMOpusFormat::QMOpusFormat() :
    QMCodecFormat({.name = "Ogg Opus",
                   .localName = tr("Ogg Opus"),
                   .extensions = {"opus"},
                   .types = {platform::fourChars("Opus")},
                   .canEditMetadata = true,
                   .settings = {{"QMOpusencodingtype", 1}, {"QMBitrate", 128}},
                   .settingsForm = "OpusSettings",
                   .settingsKey = "QMOpusSettings"}) {}

std::unique_ptr<QMSoundFormatReader> QMOpusFormat::reader() const { return std::make_unique<QMOpusReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMOpusFormat::writer() const { return std::make_unique<QMOpusWriter>(); }

std::optional<QVariantMap> QMOpusFormat::metadataForFile(const QString &path) const {
    const std::optional<OggComments> comments = readOggComments(path);
    if (!comments)
        return {};
    QVariantMap metadata;
    for (const QByteArray &comment : *comments)
        if (const char *key = keyOf(comment))
            metadata[key] = QString::fromUtf8(comment.mid(comment.indexOf('=') + 1));
    return metadata;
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
    settings["QMBitrate"] = bitRateNearestTo(settings["QMBitrate"].toInt());
    QMFormatController dialog(descriptor().settingsForm);
    auto *bitRates = dialog.findChild<QComboBox *>("bitRates");
    for (const int rate : BitRates)
        bitRates->addItem(tr("%1 kbit/s").arg(rate), rate);
    return dialog.runModalForPrefs(settings);
}

/// What has no key of its own stays, such as the options of the encoder.
platform::Result<> QMOpusFormat::copyWithMetadata(const QVariantMap &metadata, const QString &path,
                                                  const QString &copy, QMProcessing &task) const {
    const auto change = [&](OggComments comments) {
        std::erase_if(comments, keyOf);
        for (const QByteArray &comment : opusComments(metadata))
            comments.push_back(comment);
        return comments;
    };
    return copyWithComments(path, copy, OpusFileType, change, task);
}
