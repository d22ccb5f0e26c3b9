#pragma once

#include "framework/formats/CFilePlug.h"
#include "framework/formats/QMSoundFormatManager.h"

/// The format of a file plug, as the editor uses it.
class QMGenericFormat : public QMCodecFormat {
public:
    using Plug = std::shared_ptr<const CFilePlug>;

    /// Registers all formats of a plug, as objects of a derived class if one is given.
    template <class Format = QMGenericFormat> static void addFormats(const Plug &plug) {
        for (const CFormatDescriptor &format : plug->GetFormats())
            QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<Format>(plug, format));
    }

    QMGenericFormat(const Plug &plug, const CFormatDescriptor &format) : QMCodecFormat(format), _plug(plug) {}

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;

protected:
    bool editSettings(QVariantMap &settings) const override;

private:
    const Plug _plug;
};
