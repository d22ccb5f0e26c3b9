#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads documents as described in QMVelmoraFormat. The sounds consist of floats. A document that was cut off
/// opens with the remaining part.
class QMVelmoraReader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMVelmoraReader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
