#include "plugins/flac/FlacTags.h"

#include "framework/base/CFile.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/PictureBlock.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/flac/ArchivedHeader.h"
#include "plugins/flac/ArchivedSound.h"
#include "plugins/flac/ArchivedTags.h"
#include "plugins/flac/CueSheet.h"
#include "plugins/shared/Chapters.h"
#include "plugins/shared/OggComments.h"
#include "plugins/shared/VorbisComments.h"

#include <algorithm>
#include <cerrno>

using platform::Result;

namespace {

/// A part of the file before its sound, beginning with its type and its size.
using Block = QByteArray;
using Blocks = std::vector<Block>;
enum Type { Info, Application = 2, Comments = 4, CueSheet, Picture };

constexpr qsizetype HeaderBytes = 4, MostBytes = (1 << 24) - 1;
constexpr char IsLast = char(0x80);

int typeOf(const Block &block) { return block[0] & ~IsLast; }

Block makeBlock(Type type, const QByteArray &content) {
    const qsizetype size = content.size();
    return char(type) + QByteArray{1, char(size >> 16)} + char(size >> 8) + char(size) + content;
}

/// Reads the blocks, and leaves the marker at the beginning of the sound. Returns an empty list if the file
/// isn't FLAC.
Blocks readBlocks(CFile &file) {
    if (file.ReadBytes(4) != "fLaC")
        return {};
    Blocks blocks;
    do {
        Block block = file.ReadBytes(HeaderBytes);
        if (block.size() < HeaderBytes)
            return {};
        block += file.ReadBytes(quint8(block[1]) << 16 | quint8(block[2]) << 8 | quint8(block[3]));
        blocks.push_back(block);
    } while (!(blocks.back()[0] & IsLast));
    return blocks;
}

VorbisComments ownCommentsOf(const Blocks &blocks) {
    const auto block = std::ranges::find(blocks, Comments, typeOf);
    return block == blocks.end() ? VorbisComments()
                                 : CommentBlock::fromBytes(block->mid(HeaderBytes)).comments;
}

/// Returns the comments, including pictures, which Ogg files may store there.
VorbisComments commentsOf(const Blocks &blocks) {
    VorbisComments comments = ownCommentsOf(blocks);
    for (const Block &block : blocks)
        if (typeOf(block) == Picture)
            comments.push_back(PictureBlock::CommentName + block.mid(HeaderBytes).toBase64());
    return comments;
}

/// Replaces the comments. Unchanged blocks keep their places.
Blocks withComments(Blocks blocks, VorbisComments comments) {
    const auto isPicture = [old = ownCommentsOf(blocks)](const QByteArray &comment) {
        return comment.startsWith(PictureBlock::CommentName) && std::ranges::find(old, comment) == old.end();
    };
    const auto pictures = std::ranges::stable_partition(comments, std::not_fn(isPicture));
    auto picture = pictures.begin();
    const auto nextPicture = [&] {
        return makeBlock(Picture,
                         QByteArray::fromBase64((picture++)->mid(qstrlen(PictureBlock::CommentName))));
    };

    if (std::ranges::find(blocks, Comments, typeOf) == blocks.end())
        blocks.insert(blocks.begin() + 1, makeBlock(Comments, CommentBlock{"Velmora Pro", {}}.bytes()));
    Blocks changed;
    for (const Block &block : blocks) {
        if (typeOf(block) == Comments)
            changed.push_back(
                makeBlock(Comments, CommentBlock{CommentBlock::fromBytes(block.mid(HeaderBytes)).encoder,
                                                 {comments.begin(), pictures.begin()}}
                                        .bytes()));
        else if (typeOf(block) != Picture)
            changed.push_back(block);
        else if (picture != pictures.end())
            changed.push_back(nextPicture());
    }
    while (picture != pictures.end())
        changed.push_back(nextPicture());
    return changed;
}

double rateOf(const Block &info) {
    const auto byte = [&](qsizetype i) { return uint32_t(quint8(info.size() > i ? info[i] : 0)); };
    return byte(14) << 12 | byte(15) << 4 | byte(16) >> 4;
}

QVariantList applicationsIn(const Blocks &blocks) {
    QVariantList applications;
    for (const Block &block : blocks)
        if (typeOf(block) == Application)
            applications += block.mid(HeaderBytes);
    return applications;
}

void setApplications(Blocks &blocks, const QVariantList &applications) {
    if (applications == applicationsIn(blocks))
        return;
    std::erase_if(blocks, [](const Block &block) { return typeOf(block) == Application; });
    for (const QVariant &application : applications)
        blocks.push_back(makeBlock(Application, application.toByteArray()));
}

/// Updates markers that a file stores outside of its comments.
Blocks withMarkers(const Blocks &blocks, const QVariantMap &metadata, double rate) {
    Blocks changed;
    for (const Block &block : blocks) {
        const QByteArray sheet =
            typeOf(block) == CueSheet ? cueSheetFor(metadata, rate, framesIn(block)) : QByteArray();
        if (!sheet.isEmpty())
            changed.push_back(makeBlock(CueSheet, sheet));
        else if (typeOf(block) != CueSheet)
            changed.push_back(block);
    }
    setApplications(changed, withArchivedMarkers(applicationsIn(blocks), markersIn(metadata)));
    return changed;
}

/// Returns false if there isn't enough room.
bool changeBlocks(Blocks &blocks, QVariantMap metadata, const QVariantMap &before) {
    const double rate = rateOf(blocks.front());
    const VorbisComments comments = commentsOf(blocks);
    metadata = withFittingMarkers(metadata);
    metadata[TextsOfFile] = before[TextsOfFile];
    setApplications(blocks, applicationsWithTexts(applicationsIn(blocks), metadata));
    if (markersIn(metadata) == markersIn(before)) { // unchanged markers get no new comments
        QVariantMap said;
        readVorbisComments(comments, rate, said);
        metadata[key::Markers] = said[key::Markers];
    } else {
        QVariantMap withDisc = before;
        withDisc[key::Markers] = metadata[key::Markers];
        blocks = withMarkers(blocks, withDisc, rate);
    }
    setApplications(blocks, applicationsWithSound(applicationsIn(blocks), blocks.front().mid(HeaderBytes)));
    blocks = withComments(blocks, changedVorbisComments(comments, metadata, rate));
    for (Block &block : blocks)
        block[0] = char(typeOf(block) | (&block == &blocks.back() ? IsLast : 0));
    return std::ranges::all_of(blocks,
                               [](const Block &block) { return block.size() - HeaderBytes <= MostBytes; });
}

/// In an Ogg file each block is a packet. The first one begins with the number of packets that follow.
bool changePackets(Blocks &packets, const QVariantMap &metadata, const QVariantMap &before) {
    constexpr qsizetype Count = 7, InfoStart = 13;
    if (!packets.front().startsWith(FlacInOgg) || packets.front().size() < InfoStart + HeaderBytes)
        return false;
    QByteArray start = packets.front().left(InfoStart);
    packets.front().remove(0, InfoStart);
    const bool changed =
        std::ranges::all_of(packets, [](const Block &block) { return block.size() >= HeaderBytes; }) &&
        changeBlocks(packets, metadata, before);
    start[Count] = char((packets.size() - 1) >> 8);
    start[Count + 1] = char(packets.size() - 1);
    packets.front().prepend(start);
    return changed;
}

} // namespace

QVariantMap withFittingMarkers(QVariantMap metadata) {
    constexpr size_t MostComments = 99'000; // leaves some for titles and other texts
    QMMarkerList::Markers markers = markersIn(metadata);
    size_t comments = 0;
    const auto end = std::ranges::find_if(markers, [&](const QMMarker &marker) {
        comments += chaptersFromMarkers({marker}, 1).size();
        return comments > MostComments;
    });
    if (end != markers.end())
        setMarkers(metadata, {markers.begin(), end});
    return metadata;
}

Result<> copyFlacWithTags(const QString &path, const QString &copy, platform::FileType type,
                          const QVariantMap &metadata, const QVariantMap &before, QMProcessing &task) {
    const auto progress = [&](double fraction) { return task.progressTask(fraction); };
    CFile from(CFileRec(path), CFile::ReadOnly);
    if (from.ReadBytes(4) == "OggS")
        return copyOggWithHeaders(
            path, copy, type, [&](Blocks &packets) { return changePackets(packets, metadata, before); },
            progress);

    CFile to(CFileRec(copy, type), CFile::ReadWrite);
    from.SetMarker(0);
    Cid3Header().ParseFromStream(from); // some programs write such a tag at the beginning
    const int64_t start = from.GetMarker();
    from.SetMarker(0);
    if (Result<> copied = copyBytes(from, start, to, progress); !copied)
        return copied;
    Blocks blocks = readBlocks(from);
    if (blocks.empty() || !changeBlocks(blocks, metadata, before))
        return platform::errorWithCode(ENOTSUP);
    to.WriteData("fLaC", 4);
    for (const Block &block : blocks)
        to.WriteData(block.constData(), block.size());
    if (Result<> copied = copyBytes(from, from.GetStreamLength() - from.GetMarker(), to, progress); !copied)
        return copied;
    to.CloseFile();
    return resultOf(to);
}
