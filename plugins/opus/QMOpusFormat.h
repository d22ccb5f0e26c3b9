#pragma once

#include "framework/formats/QMSoundFormat.h"

/// Ogg Opus, which opusenc writes and opusdec reads. Files hold titles and the like, but neither markers nor
/// artwork.
class QMOpusFormat : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMOpusFormat)
public:
    QString formatName() const override { return "Ogg Opus"; }
    QString localizedFormatName() const override { return tr("Ogg Opus"); }
    QString defaultExtension() const override { return "opus"; }
    std::vector<uint32_t> fileTypes() const override;
    Properties properties() const override;

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

    /// Of those that the user can choose, in kbit/s. Whatever is below the lowest one counts as not chosen.
    static int bitRateNearestTo(int wanted);

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
};
