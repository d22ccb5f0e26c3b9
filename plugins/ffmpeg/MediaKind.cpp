#include "plugins/ffmpeg/MediaKind.h"

#include "framework/formats/MetadataKeys.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMid3Converter.h"
#include "plugins/shared/MpegFrames.h"

#include <QCoreApplication>
#include <algorithm>

using platform::fourChars;

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MediaKind)
};

// Files are recognised by their beginning. Many programs write the same brand into all MPEG-4 files, and then
// the name decides.

QByteArrayView brandOf(QByteArrayView beginning) {
    return beginning.size() >= 12 && beginning.sliced(4, 4) == "ftyp" ? beginning.sliced(8, 4)
                                                                      : QByteArrayView();
}
bool isOf(QByteArrayView beginning, std::initializer_list<const char *> brands) {
    const QByteArrayView brand = brandOf(beginning);
    return std::ranges::any_of(brands, [&](const char *start) { return brand.startsWith(start); });
}
bool isCommon(QByteArrayView beginning) {
    return !brandOf(beginning).isEmpty() && !isOf(beginning, {"M4A", "M4B", "M4V", "qt", "3g"});
}
/// Phones and editors also write the brands of sounds and of 3GP into films that are named as MPEG-4 films.
bool isAnyButQuickTime(QByteArrayView beginning) {
    return !brandOf(beginning).isEmpty() && !isOf(beginning, {"qt"});
}
bool isM4a(QByteArrayView beginning) { return isOf(beginning, {"M4A", "M4B"}) || isCommon(beginning); }
bool isM4v(QByteArrayView beginning) { return isOf(beginning, {"M4V", "M4A"}) || isCommon(beginning); }
bool is3gp(QByteArrayView beginning) { return isOf(beginning, {"3gp", "3gr", "3gs"}) || isCommon(beginning); }
bool is3g2(QByteArrayView beginning) { return isOf(beginning, {"3g2"}) || isCommon(beginning); }
/// Old films have no brand.
bool isQuickTime(QByteArrayView beginning) {
    if (beginning.size() < 16)
        return false;
    const QByteArrayView first = beginning.sliced(4, 4), second = beginning.sliced(12, 4);
    return isOf(beginning, {"qt"}) || first == "moov" || first == "mdat" ||
           (first == "wide" && second == "mdat");
}
bool isCaf(QByteArrayView beginning) { return beginning.startsWith("caff"); }
bool isAmr(QByteArrayView beginning) { return beginning.startsWith("#!AMR"); }
bool isAsf(QByteArrayView beginning) {
    return beginning.startsWith(QByteArray::fromHex("3026b2758e66cf11a6d900aa0062ce6c"));
}
bool isAc3(QByteArrayView beginning) { return beginning.startsWith("\x0B\x77"); }

bool isAdts(QByteArrayView beginning) {
    const std::optional<MpegFrame> frame = MpegFrame::at(beginning);
    return frame && frame->layer == MpegFrame::Aac &&
           (frame->bytes == beginning.size() || MpegFrame::begins(beginning, 2));
}

/// Describes a kind of file based on MPEG-4.
MediaKind mp4(const QString &name, const QString &localName, const QStringList &extensions, uint32_t type,
              const QStringList &muxer, bool (*recognises)(QByteArrayView)) {
    return {.format = {.name = name, .localName = localName, .extensions = extensions, .types = {type}},
            .tags = MediaKind::Tags::Mp4,
            .muxer = muxer,
            .codecs = {codec::Aac, codec::Alac},
            .codecKey = name + "-CodecID",
            .rateKey = name + "-Bitrate",
            .recognises = recognises};
}

MediaKind withKeysOfAudioFile(MediaKind kind) {
    kind.codecKey = "QMAFCodecID - " + kind.format.name;
    kind.rateKey = "QMAFBitrate - " + kind.format.name;
    return kind;
}

MediaKind quickTime() {
    MediaKind kind =
        mp4("QMAVFormat-qt", Texts::tr("QuickTime"), {"mov"}, fourChars("MooV"), {"mov"}, isQuickTime);
    kind.codecs = {codec::Aac, codec::Alac, codec::Pcm, codec::Ima, codec::ULaw, codec::ALaw};
    return kind;
}

MediaKind phone(const QString &name, const QString &localName, const QString &extension, uint32_t type,
                bool (*recognises)(QByteArrayView)) {
    MediaKind kind = withKeysOfAudioFile(mp4(name, localName, {extension}, type, {extension}, recognises));
    kind.codecs = {codec::Aac};
    return kind;
}

MediaKind caf() {
    MediaKind kind =
        mp4("QMAVFormat-caf", "CAF", {"caf"}, fourChars("caff"), {"caf", "-fflags", "+bitexact"}, isCaf);
    kind.tags = MediaKind::Tags::Caf;
    kind.codecs = {codec::Pcm, codec::Aac, codec::Alac, codec::Ima, codec::ULaw, codec::ALaw};
    return kind;
}

MediaKind adts() {
    return withKeysOfAudioFile({.format = {.name = "AAC/ADTS-AudioFile",
                                           .localName = Texts::tr("AAC (ADTS)"),
                                           .extensions = {"aac", "adts"},
                                           .types = {fourChars("AAC "), fourChars("aac ")}},
                                .tags = MediaKind::Tags::Adts,
                                .muxer = {"adts"},
                                .demuxer = {"-f", "aac", "-fflags", "+discardcorrupt"},
                                .codecs = {codec::Aac},
                                .recognises = isAdts});
}

MediaKind wma() {
    return {.format = {.name = "FFMpeg - WMA",
                       .localName = Texts::tr("Windows Media Audio"),
                       .extensions = {"wma", "asf"},
                       .types = {fourChars("WMA "), fourChars("ASF ")},
                       .settings = {{MediaKind::WmaVersion, 2},
                                    {key::BitRate, 128},
                                    {MediaKind::LosslessWma, false}},
                       .settingsForm = "WMASettings",
                       .settingsKey = "QMFFMpegSettings"},
            .tags = MediaKind::Tags::Asf,
            .muxer = {"asf"},
            .recognises = isAsf};
}

MediaKind readOnly(const QString &name, const QString &localName, const QStringList &extensions,
                   uint32_t type, bool (*recognises)(QByteArrayView)) {
    return {.format = {.name = name,
                       .localName = localName,
                       .extensions = extensions,
                       .types = {type},
                       .canWrite = false},
            .recognises = recognises};
}

/// Sets the values that follow from the others.
void complete(MediaKind &kind) {
    CFormatDescriptor &format = kind.format;
    if (kind.isMp4())
        format.otherTags = {OwnTexts};
    else if (kind.tags == MediaKind::Tags::Caf)
        format.otherTags = {QMid3Converter::UnknownTags};
    else if (kind.tags == MediaKind::Tags::Adts)
        format.otherTags = {QMid3Converter::UnknownTags, LinkOfChapter};
    format.keepsMarkers = format.keepsArtwork = format.canEditMetadata = format.canWrite;
    if (kind.codecs.empty())
        return;
    format.settings = {
        {kind.codecKey, qint64(kind.codecs.front())}, {kind.rateKey, 128000}, {key::BitDepth, 16}};
    format.settingsForm = "AudioFileSettings";
    format.settingsKey = format.name;
}

} // namespace

uint32_t MediaKind::codecFor(const QVariantMap &settings) const {
    const auto wanted = std::ranges::find(codecs, settings[codecKey].toUInt());
    return wanted == codecs.end() ? codecs.front() : *wanted;
}

bool MediaKind::keepsFilm(const QVariantMap &metadata) const {
    return holdsFilms && !metadata[NotForFilm].toStringList().contains(muxer.front());
}

double MediaKind::rateFor(const QVariantMap &settings, double rate) const {
    if (codecs.empty())
        return settings[LosslessWma].toBool() ? rate : std::min(rate, 48000.0);
    if (codecFor(settings) != codec::Aac)
        return rate;
    constexpr double Rates[] = {7350,  8000,  11025, 12000, 16000, 22050, 24000,
                                32000, 44100, 48000, 64000, 88200, 96000};
    const auto *next = std::ranges::lower_bound(Rates, rate);
    return next == std::end(Rates) ? std::end(Rates)[-1] : *next;
}

std::vector<MediaKind> MediaKind::all() {
    const QStringList m4a = {"ipod", "-brand", "M4A "};
    std::vector<MediaKind> kinds = {
        mp4("QMAVFormat-mp4", Texts::tr("Apple MPEG-4"), {"mp4", "mpg4"}, fourChars("MP4 "), {"mp4"},
            isCommon),
        mp4("QMAVFormat-m4a", Texts::tr("Apple AAC"), {"m4a"}, fourChars("M4A "), m4a, isM4a),
        mp4("QMAVFormat-m4b", Texts::tr("Bookmarkable AAC"), {"m4b"}, fourChars("M4B "),
            {"ipod", "-brand", "M4B "}, isM4a),
        mp4("QMAVFormat-m4r", Texts::tr("iPhone Ringtone"), {"m4r"}, fourChars("M4R "), m4a, isM4a),
        mp4("QMAVFormat-m4v", Texts::tr("iPhone Movie"), {"m4v"}, fourChars("M4V "),
            {"mp4", "-brand", "M4V "}, isM4v),
        quickTime(),
        phone("3GP-AudioFile", "3GP", "3gp", fourChars("3gpp"), is3gp),
        phone("3GP2-AudioFile", "3GP2", "3g2", fourChars("3gp2"), is3g2),
        caf(),
        adts(),
        wma(),
        readOnly("QMAVFormat-ac3", "AC-3", {"ac3"}, fourChars("AC3 "), isAc3),
        readOnly("AMR-AudioFile", "AMR", {"amr", "amrf"}, fourChars("amrf"), isAmr)};
    std::ranges::for_each(kinds, complete);
    const QHash<QString, QStringList> keptExtensions = {
        {"m4a", {"m4p"}}, {"mov", {"qt"}}, {"3gp", {"3gpp"}}, {"3g2", {"3gp2", "3gpp2"}}};
    for (MediaKind &kind : kinds) {
        const QString extension = kind.format.extensions.front();
        kind.holdsFilms = QStringList{"mp4", "m4v", "mov"}.contains(extension);
        kind.format.keptExtensions = keptExtensions[extension];
        if (kind.holdsFilms && extension != "mov")
            kind.recognisesNamed = isAnyButQuickTime;
    }
    return kinds;
}
