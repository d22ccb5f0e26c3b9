#pragma once

#include "app/formats/PlainReader.h"

#include <QCoreApplication>

/// Reads AIFF and AIFC files. A file that was cut off or is still being recorded opens with the samples that
/// it has.
class QMAIFFReader : public PlainReader {
    Q_DECLARE_TR_FUNCTIONS(QMAIFFReader)
protected:
    platform::Result<Contents> readHead(CFile &file, QVariantMap &metadata) override;
};
