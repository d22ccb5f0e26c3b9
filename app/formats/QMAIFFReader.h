#pragma once

#include "app/formats/PlainReader.h"

#include <QCoreApplication>

/// Reads AIFF and AIFC files. One that was cut off, or is still being recorded, opens with what it holds.
class QMAIFFReader : public PlainReader {
    Q_DECLARE_TR_FUNCTIONS(QMAIFFReader)
protected:
    platform::Result<Contents> readHead(CFile &file, QVariantMap &metadata) override;
};
