#include "framework/formats/Id3Versions.h"

#include "framework/formats/Id3Text.h"

#include <algorithm>

using platform::fourChars;
using Frames = Cid3Tag::Frames;

namespace {

// Frames about the people involved contain pairs of texts. Version 2.4 has one frame for musicians and one
// for all others.
constexpr quint32 People = fourChars("IPLS"), Others = fourChars("TIPL"), Musicians = fourChars("TMCL");

bool isOfPeople(const Cid3Tag &frame) {
    return frame.id == People || frame.id == Others || frame.id == Musicians;
}

QStringList pairsIn(Cid3Tag frame) {
    frame.version = 4; // frames may contain several texts in this version
    return Id3Text(frame).texts;
}

void convertPeople(Frames &frames, int version) {
    const auto isOld = [&](const Cid3Tag &frame) { return isOfPeople(frame) && frame.version != version; };
    const auto first = std::ranges::find_if(frames, isOld);
    if (first == frames.end())
        return;
    if (version == 4) {
        *first = {Others, Id3Text(pairsIn(*first)).dataFor(Others, 4), first->flags, version};
        return;
    }
    const auto place = first - frames.begin();
    QStringList pairs;
    for (const Cid3Tag &frame : frames)
        if (isOfPeople(frame))
            pairs += pairsIn(frame);
    std::erase_if(frames, isOfPeople);
    frames.insert(frames.begin() + place, {People, Id3Text(pairs).dataFor(Others, 4), 0, version});
}

} // namespace

void convertFrames(Frames &frames, int version) {
    convertPeople(frames, version);
    for (Cid3Tag &frame : frames)
        if (frame.version != version && Id3Text::isIn(frame))
            frame = {frame.id, Id3Text(frame).dataFor(frame.id, version), frame.flags, version};
}
