#include "app/formats/QMAIFFFormat.h"

#include "app/formats/AIFFTags.h"
#include "app/formats/QMAIFFReader.h"
#include "app/formats/QMAIFFWriter.h"
#include "app/formats/SampleDecoder.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/audio/StreamDescription.h"

#include <algorithm>

using platform::fourChars;

std::vector<uint32_t> QMAIFFFormat::fileTypes() const { return {fourChars("AIFF"), fourChars("AIFC")}; }

bool QMAIFFFormat::recognises(QByteArrayView beginning) const {
    const QByteArrayView type = beginning.sliced(std::min<qsizetype>(beginning.size(), 8));
    return beginning.startsWith("FORM") && (type.startsWith("AIFF") || type.startsWith("AIFC"));
}

QStringList QMAIFFFormat::otherTags() const {
    return {QMid3Converter::UnknownTags, LinkOfChapter, KeptAiffChunks};
}

QStringList QMAIFFFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    return PlainFormat::unfaithfulReasons(tracks, metadata) + markersLost(metadata, MostAiffMarkers);
}

std::unique_ptr<QMSoundFormatReader> QMAIFFFormat::reader() const { return std::make_unique<QMAIFFReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMAIFFFormat::writer() const { return std::make_unique<QMAIFFWriter>(); }

std::vector<uint32_t> QMAIFFFormat::codecs() const {
    std::vector<uint32_t> codecs = PlainFormat::codecs();
    codecs.push_back(SampleDecoder::AppleAdpcm);
    return codecs;
}

void QMAIFFFormat::putSettings(const QVariantMap &settings, QVariantMap &metadata) const {
    PlainFormat::putSettings(settings, metadata);
    if (!metadata.contains(codecKey()))
        metadata[codecKey()] = qint64(platform::StreamDescription::LinearPcm);
}
