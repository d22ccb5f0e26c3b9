#include "plugins/flac/FlacTags.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/shared/PictureBlock.h"
#include "plugins/shared/VorbisComments.h"

#include <algorithm>
#include <cerrno>

using platform::Result;

namespace {

enum Type : quint8 { Info, Comments = 4, Picture = 6 };

/// A part of the file before its sound.
struct Block {
    quint8 type;
    QByteArray bytes;
};
constexpr qsizetype MostBytes = (1 << 24) - 1;
constexpr quint8 IsLast = 0x80;

/// Leaves the marker where the sound begins. Empty: this is no FLAC file.
std::vector<Block> readBlocks(CFile &file) {
    std::vector<Block> blocks;
    if (file.ReadBytes(4) != "fLaC")
        return {};
    quint8 type = 0;
    while (!(type & IsLast)) {
        if (file.GetMarker() >= file.GetStreamLength())
            return {};
        quint8 high;
        quint16 low;
        file >> type >> high >> low;
        blocks.push_back({quint8(type & ~IsLast), file.ReadBytes(high << 16 | low)});
    }
    return blocks.front().type == Info ? blocks : std::vector<Block>();
}

void writeBlocks(const std::vector<Block> &blocks, CFile &file) {
    file.WriteData("fLaC", 4);
    for (const Block &block : blocks) {
        const auto size = quint32(block.bytes.size());
        file << quint8(block.type | (&block == &blocks.back() ? IsLast : 0)) << quint8(size >> 16)
             << quint16(size);
        file.WriteData(block.bytes.constData(), block.bytes.size());
    }
}

/// With the pictures, which Ogg files have among them.
VorbisComments commentsOf(const std::vector<Block> &blocks) {
    VorbisComments comments;
    for (const Block &block : blocks)
        if (block.type == Comments)
            comments = CommentBlock::fromBytes(block.bytes).comments;
    for (const Block &block : blocks)
        if (block.type == Picture)
            comments.push_back(PictureBlock::CommentName + block.bytes.toBase64());
    return comments;
}

/// What isn't new stays in its place.
std::vector<Block> withComments(std::vector<Block> blocks, VorbisComments comments) {
    const auto isPicture = [](const QByteArray &comment) {
        return comment.startsWith(PictureBlock::CommentName);
    };
    const auto pictures = std::ranges::stable_partition(comments, std::not_fn(isPicture));
    auto picture = pictures.begin();
    const auto nextPicture = [&] {
        return Block{Picture, QByteArray::fromBase64((picture++)->mid(qstrlen(PictureBlock::CommentName)))};
    };

    if (std::ranges::find(blocks, Comments, &Block::type) == blocks.end())
        blocks.insert(blocks.begin() + 1, {Comments, CommentBlock{"Velmora Pro", {}}.bytes()});
    std::vector<Block> changed;
    for (const Block &block : blocks) {
        if (block.type == Comments)
            changed.push_back({Comments, CommentBlock{CommentBlock::fromBytes(block.bytes).encoder,
                                                      {comments.begin(), pictures.begin()}}
                                             .bytes()});
        else if (block.type != Picture)
            changed.push_back(block);
        else if (picture != pictures.end())
            changed.push_back(nextPicture());
    }
    while (picture != pictures.end())
        changed.push_back(nextPicture());
    return changed;
}

double rateOf(const Block &info) {
    const auto byte = [&](qsizetype i) {
        return uint32_t(quint8(info.bytes.size() > i ? info.bytes[i] : 0));
    };
    return byte(10) << 12 | byte(11) << 4 | byte(12) >> 4;
}

} // namespace

int64_t startOfFlac(QByteArrayView beginning) {
    constexpr qsizetype HeaderBytes = 10;
    if (!beginning.startsWith("ID3") || beginning.size() < HeaderBytes)
        return 0;
    int64_t size = 0;
    for (const char byte : beginning.first(HeaderBytes).sliced(6))
        size = size << 7 | (byte & 0x7F);
    return HeaderBytes + size;
}

Result<> copyFlacWithTags(const QString &path, const QString &copy, platform::FileType type,
                          const QVariantMap &metadata, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy, type), CFile::ReadWrite);
    const auto progress = [&](double fraction) { return task.progressTask(fraction); };
    const int64_t length = from.GetStreamLength(),
                  start = std::min(startOfFlac(from.ReadBytes(std::min<int64_t>(length, 10))), length);
    from.SetMarker(0);
    if (Result<> copied = copyBytes(from, start, to, progress); !copied)
        return copied;
    const std::vector<Block> blocks = readBlocks(from);
    if (blocks.empty())
        return platform::errorWithCode(ENOTSUP);
    const std::vector<Block> changed =
        withComments(blocks, changedVorbisComments(commentsOf(blocks), metadata, rateOf(blocks.front())));
    if (std::ranges::any_of(changed, [](const Block &block) { return block.bytes.size() > MostBytes; }))
        return platform::errorWithCode(EFBIG);
    writeBlocks(changed, to);
    if (Result<> copied = copyBytes(from, length - from.GetMarker(), to, progress); !copied)
        return copied;
    to.CloseFile();
    return resultOf(to);
}
