#pragma once

#include "framework/formats/QMSoundFormat.h"

/// FLAC files, which are compressed without loss.
class QMFlacFormat : public QMSoundFormat {
public:
    QString formatName() const override { return "FLAC"; }
    QString localizedFormatName() const override { return "FLAC"; }
    QString defaultExtension() const override { return "flac"; }
    Properties properties() const override { return {.canRead = false, .canWrite = false}; }
};
