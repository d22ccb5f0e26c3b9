#pragma once

#include "framework/formats/QMSoundFormatReader.h"
#include "framework/model/QMSoundData.h"
#include "plugins/ffmpeg/MediaKind.h"

#include <QCoreApplication>

/// Reads files by ffmpeg. The sounds of a film are mixed, and more than two channels become stereo.
class QMFFMpegReader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMFFMpegReader)
public:
    explicit QMFFMpegReader(const MediaKind &kind) : _kind(kind) {}

    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
    /// Returns the same metadata without reading the sound.
    platform::Result<QVariantMap> readMetadata(const QString &path, QMProcessing &task) const;

private:
    struct Head;
    static void scaleExtent(Head &head);
    platform::Result<QMSoundData> decode(const QString &path, Head &head, QMProcessing &task);
    platform::Result<Head> readHead(const QString &path, QVariantMap &metadata, QMProcessing &task) const;

    const MediaKind _kind;
};
