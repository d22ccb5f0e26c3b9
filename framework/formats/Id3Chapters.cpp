#include "framework/formats/Id3Chapters.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/Id3Text.h"
#include "framework/formats/Id3Versions.h"
#include "framework/formats/OtherTags.h"

#include <algorithm>

using platform::fourChars;
using Frames = Cid3Tag::Frames;
using Markers = QMMarkerList::Markers;

namespace {

constexpr quint32 ChapterFrame = fourChars("CHAP"), Contents = fourChars("CTOC"), Title = fourChars("TIT2"),
                  Link = fourChars("WXXX");
constexpr size_t MostChapters = 255; ///< the limit of a table of contents

struct Chapter {
    quint32 start = 0, end = 0; ///< in milliseconds
    Frames frames;

    Chapter() = default;
    explicit Chapter(const Cid3Tag &frame) {
        CIOHandle data(frame.data);
        data.SetMarker(frame.data.indexOf('\0') + 1); // skips the identifier
        quint32 startByte, endByte;
        data >> start >> end >> startByte >> endByte;
        frames = Cid3Tag::framesFromStream(data, frame.version);
    }

    QString title() const {
        const auto frame = std::ranges::find(frames, Title, &Cid3Tag::id);
        return frame == frames.end() ? QString() : Id3Text(*frame).texts.front();
    }
    void setTitle(const QString &title) {
        std::erase_if(frames, [](const Cid3Tag &frame) { return frame.id == Title; });
        frames.insert(frames.begin(), {Title, Id3Text(QStringList(title)).dataFor(Title, 3)});
    }
    QString link() const {
        const auto frame = std::ranges::find(frames, Link, &Cid3Tag::id);
        if (frame == frames.end())
            return {};
        QByteArray rest = frame->data.mid(1);
        Id3Coding(frame->data).takeFrom(rest); // skips the description
        return QString::fromLatin1(rest.left(rest.indexOf('\0')));
    }
    void setLink(const QString &link) {
        std::erase_if(frames, [](const Cid3Tag &frame) { return frame.id == Link; });
        frames.push_back({Link, QByteArray(2, '\0') + link.toLatin1()});
    }
    Cid3Tag frame(const QByteArray &identifier, int version) {
        constexpr quint32 Unknown = 0xFFFFFFFF;
        CIOHandle data;
        data.WriteData(identifier.constData(), identifier.size() + 1);
        data << start << end << Unknown << Unknown;
        convertFrames(frames, version);
        Cid3Tag::dumpFrames(frames, data, version);
        return {ChapterFrame, data.GetDatas(), 0, version};
    }
};

std::vector<Chapter> chaptersOf(const Frames &frames) {
    std::vector<Chapter> chapters;
    for (const Cid3Tag &frame : frames)
        if (frame.id == ChapterFrame)
            chapters.emplace_back(frame);
    std::ranges::stable_sort(chapters, {}, &Chapter::start);
    return chapters;
}

/// Removes and returns the chapter from which a marker was made, even if the marker was moved or renamed.
Chapter takeChapter(std::vector<Chapter> &chapters, const QMMarker &marker) {
    auto found = std::ranges::find(chapters, marker.name, &Chapter::title);
    if (found == chapters.end())
        found = std::ranges::find(chapters, marker.position, &Chapter::start);
    if (found == chapters.end())
        return {};
    Chapter chapter = std::move(*found);
    chapters.erase(found);
    return chapter;
}

/// Returns the frames of the table of contents itself, such as its title, which follow the list of chapters.
Frames framesOfContents(const Frames &frames) {
    const auto contents = std::ranges::find(frames, Contents, &Cid3Tag::id);
    if (contents == frames.end())
        return {};
    CIOHandle data(contents->data);
    const auto skipText = [&] { data.SetMarker(contents->data.indexOf('\0', data.GetMarker()) + 1); };
    skipText();
    quint8 flags, count;
    for (data >> flags >> count; count > 0; count--)
        skipText();
    return Cid3Tag::framesFromStream(data, contents->version);
}

quint32 milliseconds(int64_t time) { return quint32(std::clamp<int64_t>(time, 0, UINT32_MAX - 1)); }

} // namespace

Markers markersFromChapters(const Frames &frames) {
    Markers markers;
    for (const Chapter &chapter : chaptersOf(frames)) {
        const QString title = chapter.title(), link = chapter.link();
        markers.push_back(
            {title.isEmpty() ? QMMarker::nameWithNumber(markers.size() + 1) : title, int64_t(chapter.start)});
        if (!link.isEmpty())
            markers.back().notes[LinkOfChapter] = link;
    }
    return markers;
}

bool haveChapterPictures(const Frames &frames) {
    return std::ranges::any_of(chaptersOf(frames), [](const Chapter &chapter) {
        return std::ranges::find(chapter.frames, fourChars("APIC"), &Cid3Tag::id) != chapter.frames.end();
    });
}

void putChapters(Frames &frames, const Markers &markers, const ChapterRules &rules) {
    const auto isChapter = [](const Cid3Tag &frame) {
        return frame.id == ChapterFrame || frame.id == Contents;
    };
    const bool canStay = !rules.isNewSound && std::ranges::all_of(frames, [&](const Cid3Tag &frame) {
        return !isChapter(frame) || frame.version == rules.version;
    });
    if (canStay && markersFromChapters(frames) == markers)
        return;
    std::vector<Chapter> old = chaptersOf(frames);
    Frames ofContents = framesOfContents(frames);
    std::erase_if(frames, isChapter);
    const size_t count = std::min(markers.size(), MostChapters);
    if (count == 0 || rules.version == 2) // version 2.2 has no chapters
        return;
    constexpr char IsOrderedAndFirst = 3;
    QByteArray contents = QByteArray("toc") + '\0' + IsOrderedAndFirst + char(count);
    for (size_t i = 0; i < count; i++) {
        Chapter chapter = takeChapter(old, markers[i]);
        if (chapter.title() != markers[i].name)
            chapter.setTitle(markers[i].name);
        if (const QString link = markers[i].notes[LinkOfChapter].toString();
            !link.isEmpty() && link != chapter.link())
            chapter.setLink(link);
        const int64_t start = markers[i].position, duration = int64_t(chapter.end) - chapter.start;
        const int64_t end = i + 1 < markers.size() ? markers[i + 1].position
                            : rules.length > 0     ? rules.length
                                                   : start + duration;
        chapter.start = milliseconds(start);
        chapter.end = std::max(chapter.start, milliseconds(end));
        const QByteArray identifier = "chp" + QByteArray::number(i);
        frames.push_back(chapter.frame(identifier, rules.version));
        contents += identifier + '\0';
    }
    CIOHandle inside;
    convertFrames(ofContents, rules.version);
    Cid3Tag::dumpFrames(ofContents, inside, rules.version);
    frames.push_back({Contents, contents + inside.GetDatas(), 0, rules.version});
}
