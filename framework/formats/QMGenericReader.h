#pragma once

#include "framework/formats/CFilePlug.h"
#include "framework/formats/QMSoundFormatReader.h"

/// Reads files with the decoders of a plug.
class QMGenericReader : public QMSoundFormatReader {
public:
    explicit QMGenericReader(const std::shared_ptr<const CFilePlug> &plug) : _plug(plug) {}

    platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                               QMProcessing &task) override;

private:
    const std::shared_ptr<const CFilePlug> _plug;
};
