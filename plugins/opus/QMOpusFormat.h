#pragma once

#include "framework/formats/QMCodecFormat.h"
#include "platform/base/FourChars.h"
#include "platform/system/FileTypes.h"
#include "plugins/shared/OggComments.h"

/// Ogg Opus. Files are written by opusenc and read by opusdec.
class QMOpusFormat : public QMCodecFormat {
    Q_DECLARE_TR_FUNCTIONS(QMOpusFormat)
public:
    QMOpusFormat();

    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;
    bool recognises(QByteArrayView beginning) const override { return isOggOf(beginning, "OpusHead"); }
    std::optional<QVariantMap> metadataForFile(const QString &path) const override;

    static constexpr int MostChannels = 8;
    static constexpr platform::FileType FileType = {platform::fourChars("Opus"), platform::fourChars("VLPR")};
    /// Returns the sample rate for opening a file: that of the original, if it is supported.
    static double rateOf(const OggSound &sound);

    /// Returns the nearest bit rate that the user can choose, in kbit/s. Values below the lowest one count as
    /// not set.
    static int bitRateNearestTo(int wanted);

protected:
    bool editSettings(QVariantMap &settings) const override;
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
};
