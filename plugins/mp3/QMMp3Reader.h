#pragma once

#include "framework/formats/QMSoundFormatReader.h"

#include <QCoreApplication>

/// Reads MPEG audio of all layers through mpg123, to the frame where a file tells how long it is.
class QMMp3Reader : public QMSoundFormatReader {
    Q_DECLARE_TR_FUNCTIONS(QMMp3Reader)
public:
    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;
};
