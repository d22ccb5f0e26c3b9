#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads MPEG audio of all layers by mpg123. The length is exact to the frame if the file contains it.
class QMMp3Reader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMMp3Reader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
