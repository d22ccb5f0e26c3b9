#pragma once

#include "framework/formats/QMCodecFormat.h"
#include "platform/audio/StreamDescription.h"

/// The codecs for sound, by their codes in the metadata.
namespace codec {
constexpr uint32_t Pcm = platform::StreamDescription::LinearPcm, Aac = platform::fourChars("aac "),
                   Alac = platform::fourChars("alac"), Ima = platform::fourChars("ima4"),
                   ULaw = platform::fourChars("ulaw"), ALaw = platform::fourChars("alaw");
}

/// A kind of file that ffmpeg can read, and in most cases write.
struct MediaKind {
    enum class Tags { None, Mp4, Asf, Adts, Caf };

    CFormatDescriptor format;
    Tags tags = Tags::None;
    QStringList muxer = {}; ///< the arguments by which ffmpeg writes it
    /// The arguments for reading: so ffmpeg recognises short files, and accepts an end in the middle of a
    /// frame, as saved streams have it.
    QStringList demuxer = {};
    std::vector<uint32_t> codecs = {}; ///< those that the user can choose; the first one is the default
    QString codecKey = {},
            rateKey = {}; ///< the keys of the metadata for the codec, and for the bit rate in bits a second
    bool holdsFilms = false; ///< the sound of a film is written together with its picture
    /// Returns whether a file with this beginning is of this kind.
    bool (*recognises)(QByteArrayView beginning) = nullptr;
    /// The same for a file with a name of this kind, if that makes a difference.
    bool (*recognisesNamed)(QByteArrayView beginning) = nullptr;

    /// A key of the metadata, among the settings of WMA files: the version of the codec, 1 or 2.
    static constexpr char WmaVersion[] = "QMWMACodec";
    /// A key of the metadata, among the settings of WMA files: the sound is encoded without loss.
    static constexpr char LosslessWma[] = "QMWMALossless";
    /// A key of the metadata: the tags of the sound stream, such as its language.
    static constexpr char SoundTags[] = "QMSoundTags";
    /// A key of the metadata: the facts about the recording, as Media has them.
    static constexpr char Facts[] = "QMRecordingFacts";
    /// A key of the metadata for tags: the languages of all streams of a new file, in their order.
    static constexpr char Languages[] = "QMLanguages";
    /// A key of the metadata: the duration of the sound that belonged to a film's picture.
    static constexpr char SecondsInFilm[] = "QMSecondsInFilm";

    /// A key of the metadata: the muxers that can't write the picture of the film.
    static constexpr char NotForFilm[] = "QMNotForFilm";

    bool isMp4() const { return tags == Tags::Mp4; }
    /// Returns the codec for writing, whatever the codec of the original file was.
    uint32_t codecFor(const QVariantMap &settings) const;
    /// Returns whether a file of this kind can keep the picture of the film from which the sound comes.
    bool keepsFilm(const QVariantMap &metadata) const;
    /// Returns the sample rate for writing, because codecs don't support every rate.
    double rateFor(const QVariantMap &settings, double rate) const;

    /// Returns all kinds, in the order in which they are tried for a file.
    static std::vector<MediaKind> all();
};
