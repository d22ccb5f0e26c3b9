#pragma once

#include "framework/formats/QMCodecFormat.h"

/// Ogg Opus, which opusenc writes and opusdec reads. Files hold titles and the like, but neither markers nor
/// artwork.
class QMOpusFormat : public QMCodecFormat {
    Q_DECLARE_TR_FUNCTIONS(QMOpusFormat)
public:
    QMOpusFormat();

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;

    /// Of those that the user can choose, in kbit/s. Whatever is below the lowest one counts as not chosen.
    static int bitRateNearestTo(int wanted);

protected:
    bool editSettings(QVariantMap &settings) const override;
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
};
