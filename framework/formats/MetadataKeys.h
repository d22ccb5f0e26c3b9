#pragma once

/// The keys of metadata that formats share, with the type of each value. Documents store them, so their names
/// stay as they are. What only one format understands has its key there, and tags of other programs have
/// theirs in OtherTags.h.
namespace key {

// Tags: texts that the user can change under Information, unless another type is named.
constexpr char Title[] = "QMTitle";
constexpr char Artist[] = "QMArtist";
constexpr char Album[] = "QMAlbum";
constexpr char AlbumTitle[] = "QMAlbumTitle"; ///< the album in some older documents
constexpr char AlbumArtist[] = "QMAlbumArtist";
constexpr char Track[] = "QMTrack"; ///< "3", or "3/12" with the number of tracks
constexpr char Year[] = "QMYear";   ///< or a whole date
constexpr char Genre[] = "QMGenre";
constexpr char Comment[] = "QMComment";
constexpr char Description[] = "QMDescription";
constexpr char Composer[] = "QMComposer";
constexpr char Conductor[] = "QMConductor";
constexpr char Producer[] = "QMProducer";
constexpr char Publisher[] = "QMPublisher";
constexpr char Copyright[] = "QMCopyright";
constexpr char Grouping[] = "QMGrouping";
constexpr char Lyrics[] = "QMLyrics";
constexpr char PodcastUrl[] = "QMPodcastURL";
constexpr char Isrc[] = "QMISRC";                     ///< the code of this recording
constexpr char Beats[] = "QMBeats";                   ///< a number: beats per minute
constexpr char Artwork[] = "QMArtwork";               ///< a QImage: the cover (Artwork.h)
constexpr char ArtworkComment[] = "QMArtworkComment"; ///< what a file says about its cover

// Places in the sound.
constexpr char Markers[] = "QMMarkerList";            ///< an archived QMMarkerList: see markersIn()
constexpr char MarkerRate[] = "QMOriginalSampleRate"; ///< a double: the rate in which markers count frames
constexpr char TimeReference[] = "QMTimeReference";   ///< a double: the start, in seconds after midnight

// How the file has its sound. The next save uses the same, as far as its format can.
constexpr char BitDepth[] = "QMBitdepth"; ///< an int: the bits of a sample, see bitDepthOf()
constexpr char BitRate[] = "QMBitrate";   ///< an int: kbit/s
constexpr char CodecId[] = "QMCodecID";   ///< a number: the four characters by which the file calls the codec
constexpr char Codec[] = "QMCodec";       ///< a text: the codec's name for the user

// The file itself.
constexpr char FileSize[] = "QMFilesize";     ///< a qint64: bytes
constexpr char Film[] = "QMQuickTimeMovie";   ///< a text: the path of the film with the picture
constexpr char TagVersion[] = "QMTagversion"; ///< a text: the kind of its ID3 tag, such as "id3v2.3"

} // namespace key
