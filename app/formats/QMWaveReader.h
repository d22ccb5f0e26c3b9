#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads WAV and RF64 files. What they say about their size is only believed as far as there are bytes, so
/// that a file that was cut off, or is still being recorded, opens with what it holds.
class QMWaveReader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMWaveReader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
