#pragma once

#include "framework/formats/QMCodecFormat.h"
#include "platform/audio/StreamDescription.h"

/// What a file can hold its sound as, by the codes that metadata keeps.
namespace codec {
constexpr uint32_t Pcm = platform::StreamDescription::LinearPcm, Aac = platform::fourChars("aac "),
                   Alac = platform::fourChars("alac"), Ima = platform::fourChars("ima4"),
                   ULaw = platform::fourChars("ulaw"), ALaw = platform::fourChars("alaw");
}

/// A kind of file that ffmpeg reads, and most of them writes.
struct MediaKind {
    enum class Tags { None, Mp4, Asf, Adts, Caf };

    CFormatDescriptor format;
    Tags tags = Tags::None;
    QStringList muxer = {};            ///< how ffmpeg is told to write it
    QStringList demuxer = {};          ///< the same for reading, where it wouldn't recognise a short file
    std::vector<uint32_t> codecs = {}; ///< the user's choice; the first is proposed
    QString codecKey = {},
            rateKey = {}; ///< where metadata has that choice, and its bit rate in bits a second
    /// Whether a file begins like this one.
    bool (*recognises)(QByteArrayView beginning) = nullptr;

    /// In metadata, among the settings of WMA files: their sound is kept without loss.
    static constexpr char LosslessWma[] = "QMWMALossless";
    /// In metadata: what the file says of the sound alone, such as its language.
    static constexpr char SoundTags[] = "QMSoundTags";
    /// In metadata: how long the sound was that came with the picture of a film.
    static constexpr char SecondsInFilm[] = "QMSecondsInFilm";

    bool isMp4() const { return tags == Tags::Mp4; }
    /// Which one to write, whatever the file before had.
    uint32_t codecFor(const QVariantMap &settings) const;
    /// The rate that a sound gets: codecs don't know all of them.
    double rateFor(const QVariantMap &settings, double rate) const;

    /// In the order in which they are asked whose a file is.
    static std::vector<MediaKind> all();
};
