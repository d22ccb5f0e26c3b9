#pragma once

#include "app/formats/StoredSamples.h"

#include <optional>

class CFile;

/// The base of readers for files with plain samples.
class PlainReader : public QMSoundFormatReader {
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) final;
    /// The same metadata without the sound. None: the file can't be read.
    std::optional<QVariantMap> readMetadata(const QString &path);

protected:
    struct Contents {
        StoredSamples samples;
        std::vector<TrackChannels> tracks;
    };
    /// Takes in all but the samples, from the marker on.
    virtual platform::Result<Contents> readHead(CFile &file, QVariantMap &metadata) = 0;
    /// For what readHead failed at: another reader may know it. None: that was an error.
    virtual std::optional<platform::Result<Tracks>> readOtherwise(const QString &, QVariantMap &,
                                                                  QMProcessing &) {
        return {};
    }

    /// Called by readHead when it fails at the samples alone, which a codec has made that nobody here knows.
    void noteOtherCodec() { _hasOtherCodec = true; }
    bool hasOtherCodec() const { return _hasOtherCodec; }

private:
    platform::Result<Contents> readAllButSamples(CFile &file, QVariantMap &metadata);

    bool _hasOtherCodec = false;
};
