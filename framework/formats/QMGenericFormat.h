#pragma once

#include "framework/formats/CFilePlug.h"
#include "framework/formats/QMSoundFormat.h"

/// A format of a file plug, as the editor uses it.
class QMGenericFormat : public QMSoundFormat {
public:
    using Plug = std::shared_ptr<const CFilePlug>;

    /// Registers all formats of a plug.
    static void addFormats(const Plug &plug);

    QMGenericFormat(const Plug &plug, const CFormatDescriptor &format) : _plug(plug), _format(format) {}

    QString formatName() const override { return _format.name; }
    QString localizedFormatName() const override { return _format.localName; }
    QString defaultExtension() const override { return _format.extensions.front(); }
    QStringList validExtensions() const override { return _format.extensions; }
    std::vector<uint32_t> fileTypes() const override { return _format.types; }
    Properties properties() const override;

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

private:
    const Plug _plug;
    const CFormatDescriptor _format;
};
