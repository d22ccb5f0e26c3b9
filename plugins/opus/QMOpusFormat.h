#pragma once

#include "framework/formats/QMCodecFormat.h"
#include "platform/base/FourChars.h"
#include "platform/system/FileTypes.h"
#include "plugins/shared/OggComments.h"

/// Ogg Opus, which opusenc writes and opusdec reads.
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
    /// At which a file is opened: that of the original, if it can be.
    static double rateOf(const OggSound &sound);

    /// Of those that the user can choose, in kbit/s. Whatever is below the lowest one counts as not chosen.
    static int bitRateNearestTo(int wanted);
    /// For sound with that mean rate, of which nothing else is known: a variable rate stays below its
    /// setting.
    static int bitRateWithMean(double mean);

protected:
    bool editSettings(QVariantMap &settings) const override;
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override;
};
