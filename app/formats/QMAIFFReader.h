#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads AIFF and AIFC files. One that was cut off, or is still being recorded, opens with what it holds.
class QMAIFFReader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMAIFFReader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
