#pragma once

#include "framework/formats/QMSoundFormat.h"

/// The format Sound Designer II, which can only be read. The files contain nothing but samples; their format
/// is described in the resource fork.
class QMSoundDesignerFormat : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMSoundDesignerFormat)
public:
    QString formatName() const override { return "SoundDesigner"; }
    QString localizedFormatName() const override { return tr("SoundDesigner II"); }
    QString defaultExtension() const override { return "sd2"; }
    QStringList validExtensions() const override { return {"sd2", "sd2f", "sdii", "sdes"}; }
    std::vector<uint32_t> fileTypes() const override;
    Properties properties() const override { return {.canWrite = false}; }

    std::unique_ptr<QMSoundFormatReader> reader() const override;
};
