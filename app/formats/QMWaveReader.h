#pragma once

#include "app/formats/PlainReader.h"

#include <QCoreApplication>

/// Reads WAV and RF64 files. What they say about their size is only believed as far as there are bytes, so
/// that a file that was cut off, or is still being recorded, opens with what it holds.
class QMWaveReader : public PlainReader {
    Q_DECLARE_TR_FUNCTIONS(QMWaveReader)
protected:
    platform::Result<Contents> readHead(CFile &file, QVariantMap &metadata) override;
    std::optional<platform::Result<Tracks>> readOtherwise(const QString &path, QVariantMap &metadata,
                                                          QMProcessing &task) override;
};
