#include "plugins/opus/OpusPieces.h"

#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/CTempFile.h"
#include "platform/system/ChildTool.h"

#include <algorithm>
#include <cmath>

using platform::ChildTool;

namespace {

constexpr int OpusRate = 48000;
/// After that many frames, the output doesn't depend on where the decoder began.
constexpr int64_t FramesBefore = 4 * OpusRate;
/// The conversion of the rate in the tool needs some of the following sound.
constexpr int64_t FramesBehind = OpusRate;

struct Source {
    QString path;
    OpusPages pages;
    QString tool;
    QStringList arguments;
    QMSoundQuality quality;

    int64_t toOpus(int64_t frame) const { return std::llround(double(frame) * OpusRate / quality.rate()); }
    /// Returns whether a frame of the new rate has exactly this position: then the tool's output is the same
    /// from there on.
    bool isShared(const OpusPages::Place &place) const {
        return place.frame * int64_t(quality.rate()) % OpusRate == 0;
    }
};

class OpusPieceDecoder : public PieceDecoder {
public:
    explicit OpusPieceDecoder(const std::shared_ptr<const Source> &source) :
        _source(source), _file(CFileRec(source->path), CFile::ReadOnly) {}

    bool seek(int64_t frame, int64_t end) override {
        const auto &places = _source->pages.places;
        const auto at = [&](int64_t wanted) {
            return std::ranges::lower_bound(places, wanted, {}, &OpusPages::Place::frame);
        };
        auto first = at(_source->toOpus(frame) - FramesBefore);
        while (first != places.begin() && (first == places.end() || !_source->isShared(*first)))
            --first;
        const auto last = at(_source->toOpus(end) + _source->pages.skipped + FramesBehind);
        const int64_t from = first == places.begin() ? 0 : first->byte;
        const int64_t start = from == 0 ? 0 : first->frame * int64_t(_source->quality.rate()) / OpusRate;
        return copy(from, last == places.end() ? _file.GetStreamLength() : last->byte) && startTool() &&
               skip(frame - start);
    }

    bool read(std::byte *to, int64_t frames) override {
        const int64_t bytes = frames * _source->quality.sample();
        const auto read = _tool->read(to, bytes);
        return read && *read == bytes;
    }

private:
    /// Copies the headers and a part of the sound.
    bool copy(int64_t from, int64_t to) {
        const auto goesOn = [](double) { return false; };
        _piece.emplace(".opus");
        _file.SetMarker(0);
        const int64_t head = from == 0 ? 0 : _source->pages.places.front().byte;
        bool isCopied = bool(copyBytes(_file, head, *_piece, goesOn));
        _file.SetMarker(from);
        isCopied = isCopied && copyBytes(_file, to - from, *_piece, goesOn);
        _piece->CloseFile(); // writes the file to the disk
        return isCopied && resultOf(*_piece);
    }
    bool startTool() {
        auto tool = ChildTool::start(
            _source->tool, _source->arguments + QStringList{_piece->GetFileRec().GetFullName(), "-"},
            ChildTool::Output::Bytes);
        if (tool)
            _tool = std::move(*tool);
        return bool(tool);
    }
    bool skip(int64_t frames) {
        std::vector<std::byte> skipped(size_t(std::max<int64_t>(frames, 0) * _source->quality.sample()));
        return frames >= 0 && read(skipped.data(), frames);
    }

    const std::shared_ptr<const Source> _source;
    CFile _file;
    std::optional<CTempFile> _piece;
    std::unique_ptr<ChildTool> _tool;
};

} // namespace

std::optional<SoundPieces> opusPieces(const QString &path, const OpusPages &pages, const QString &tool,
                                      const QStringList &arguments, const QMSoundQuality &quality) {
    if (pages.places.empty() || quality.channels() > 2 || quality.rate() != std::floor(quality.rate()))
        return {};
    const auto source = std::make_shared<const Source>(Source{path, pages, tool, arguments, quality});
    return SoundPieces{quality, pages.frames * int64_t(quality.rate()) / OpusRate,
                       [source] { return std::make_unique<OpusPieceDecoder>(source); }};
}
