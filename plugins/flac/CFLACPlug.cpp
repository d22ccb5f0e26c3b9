#include "framework/formats/CodecBundle.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMGenericFormat.h"
#include "platform/base/FourChars.h"
#include "plugins/flac/CFLACDecoder.h"
#include "plugins/flac/CFLACEncoder.h"
#include "plugins/flac/FlacTags.h"
#include "plugins/shared/OggComments.h"

using platform::fourChars;

namespace {

/// The codec for FLAC files, which are compressed without loss.
class CFLACPlug : public CFilePlug {
public:
    std::vector<CFormatDescriptor> GetFormats() const override {
        return {{.name = "FLAC",
                 .localName = "FLAC",
                 .extensions = {"flac"},
                 .types = {fourChars("FLAC"), fourChars("flac")},
                 .keepsMarkers = true,
                 .keepsArtwork = true,
                 .canEditMetadata = true,
                 .isLossless = true,
                 .maximalChannels = 8,
                 .keepsSpeakers = true,
                 .settings = {{"QMFlacquality", 5}, {key::BitDepth, 16}},
                 .settingsForm = "FLACSettings",
                 .settingsKey = "QMFLACSettings",
                 .otherTags = {OwnTexts, TotalTexts, KeptWaveChunks, MarkerNotes, ChapterNotes, TrackOfDisc,
                               ApplicationsKey},
                 .keptExtensions = {"oga", "ogg"}}};
    }
    std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const override {
        return std::make_unique<CFLACDecoder>(file);
    }
    std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file, const CFormatDescriptor &) const override {
        return std::make_unique<CFLACEncoder>(file);
    }
};

/// Supports changing tags without encoding the sound again.
class FlacFormat : public QMGenericFormat {
public:
    using QMGenericFormat::QMGenericFormat;

    bool recognises(QByteArrayView beginning) const override {
        return beginning.startsWith("fLaC") || isOggOf(beginning, FlacInOgg);
    }
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override {
        return QMGenericFormat::unfaithfulReasons(tracks, metadata) +
               markersLost(metadata, markersIn(withFittingMarkers(metadata)).size());
    }

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override {
        return copyFlacWithTags(path, copy, {fileTypes().front(), fourChars("VLPR")}, metadata,
                                metadataForFile(path).value_or(QVariantMap()), task);
    }
};

} // namespace

void loadPlug() { QMGenericFormat::addFormats<FlacFormat>(std::make_shared<CFLACPlug>()); }
