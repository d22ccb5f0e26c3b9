#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads documents as QMVelmoraFormat describes them, into sounds of floats. One that was cut off has what is
/// there of it.
class QMVelmoraReader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMVelmoraReader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
