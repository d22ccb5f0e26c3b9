#pragma once

#include "app/formats/StoredSamples.h"

#include <optional>

class CFile;

/// The base of readers for files with plain samples.
class PlainReader : public QMSoundFormatReader {
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) final;
    /// Reads only the metadata. Returns nullopt if the file can't be read.
    std::optional<QVariantMap> readMetadata(const QString &path);

protected:
    struct Contents {
        StoredSamples samples;
        std::vector<TrackChannels> tracks;
    };
    /// Reads everything except the samples, from the file's marker on.
    virtual platform::Result<Contents> readHead(CFile &file, QVariantMap &metadata) = 0;
    /// Called when readHead has failed. Another reader may support the file; nullopt means that the error is
    /// final.
    virtual std::optional<platform::Result<Tracks>> readWithOtherReader(const QString &, QVariantMap &,
                                                                        QMProcessing &) {
        return {};
    }

    /// Called by readHead if it fails only because the samples' codec isn't supported.
    void noteOtherCodec() { _hasOtherCodec = true; }
    bool hasOtherCodec() const { return _hasOtherCodec; }

private:
    platform::Result<Contents> readAllButSamples(CFile &file, QVariantMap &metadata);

    bool _hasOtherCodec = false;
};
