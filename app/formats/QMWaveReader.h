#pragma once

#include "app/formats/PlainReader.h"

#include <QCoreApplication>

/// Reads WAV and RF64 files. Their sizes are limited to the bytes that actually exist. So a file that was cut
/// off or is still being recorded opens with the samples that it has.
class QMWaveReader : public PlainReader {
    Q_DECLARE_TR_FUNCTIONS(QMWaveReader)
protected:
    platform::Result<Contents> readHead(CFile &file, QVariantMap &metadata) override;
    std::optional<platform::Result<Tracks>> readWithOtherReader(const QString &path, QVariantMap &metadata,
                                                                QMProcessing &task) override;
};
