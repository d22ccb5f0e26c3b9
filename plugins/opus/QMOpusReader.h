#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads Ogg Opus files by opusdec, after opusinfo has listed the consecutive streams in them.
class QMOpusReader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMOpusReader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
