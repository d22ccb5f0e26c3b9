#include "framework/formats/OtherTags.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/Id3Picture.h"
#include "framework/formats/Id3Text.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/PictureBlock.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/SameSound.h"
#include "framework/formats/SamplerLoops.h"

#include <QCoreApplication>
#include <QImage>
#include <QtEndian>
#include <algorithm>

using platform::fourChars;
using Frames = Cid3Tag::Frames;

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(OtherTags)
};

constexpr quint32 OwnText = fourChars("TXXX"), Rating = fourChars("POPM"), Picture = fourChars("APIC");

/// Texts that have a frame of their own in ID3 tags, and a name in other formats.
constexpr struct {
    quint32 id;
    const char *name;
} Names[] = {{fourChars("TPOS"), "DISCNUMBER"},
             {fourChars("TCMP"), "COMPILATION"},
             {fourChars("TSST"), "DISCSUBTITLE"},
             {fourChars("TSOP"), "ARTISTSORT"},
             {fourChars("TSO2"), "ALBUMARTISTSORT"},
             {fourChars("TSOA"), "ALBUMSORT"},
             {fourChars("TSOT"), "TITLESORT"},
             {fourChars("TSOC"), "COMPOSERSORT"},
             {fourChars("TEXT"), "LYRICIST"},
             {fourChars("TKEY"), "INITIALKEY"},
             {fourChars("TLAN"), "LANGUAGE"},
             {fourChars("TMED"), "MEDIA"},
             {fourChars("TMOO"), "MOOD"},
             {fourChars("TOPE"), "ORIGINALARTIST"},
             {fourChars("TDES"), "PODCASTDESC"},
             {fourChars("TCAT"), "PODCASTCATEGORY"},
             {fourChars("TKWD"), "PODCASTKEYWORDS"},
             {fourChars("TGID"), "PODCASTID"}};

/// Returns the frames without a metadata key that are still valid if the sound is encoded again.
Frames otherFrames(const QVariantMap &metadata) {
    if (metadata[QMid3Converter::UnknownTags].toList().isEmpty())
        return {};
    QMid3Converter converter;
    converter.setVersion(QMid3Converter::versionOf(metadata));
    converter.setNewSound(true);
    CIOHandle tag(
        converter.dataFromTags({{QMid3Converter::UnknownTags, metadata[QMid3Converter::UnknownTags]},
                                {SameSound, metadata[SameSound]}}));
    Cid3Header header;
    header.ParseFromStream(tag);
    const Frames own = Cid3Header().tags;
    std::erase_if(header.tags, [&](const Cid3Tag &frame) {
        return std::ranges::find(own, frame.id, &Cid3Tag::id) != own.end();
    });
    return header.tags;
}

/// Returns the name of a frame's text in Ogg and FLAC files, or an empty text if it has none.
QString nameOf(const Cid3Tag &frame) {
    if (frame.id == OwnText) {
        const QString name = Id3Text(frame).description;
        const auto isPlain = [](QChar letter) { return letter >= ' ' && letter <= '}' && letter != '='; };
        return std::ranges::all_of(name, isPlain) ? name : QString();
    }
    const auto found = std::ranges::find(Names, frame.id, [](const auto &entry) { return entry.id; });
    return found == std::end(Names) ? QString() : QString(found->name);
}

QString blockOf(const Cid3Tag &frame) {
    const Id3Picture picture = Id3Picture::of(frame);
    PictureBlock block;
    block.type = quint8(picture.kind);
    block.mimeType = picture.type;
    block.description = picture.description.toUtf8();
    block.file = picture.file;
    return QString::fromLatin1(block.bytes().toBase64());
}

QString textOf(const QImage &cover) {
    return QString::fromLatin1(PictureBlock::ofArtwork(cover).bytes().toBase64());
}

Cid3Tag frameOf(const QString &text, int version) {
    const PictureBlock block = PictureBlock::fromBytes(QByteArray::fromBase64(text.toLatin1()));
    const Id3Picture picture = {block.mimeType, block.file, QString::fromUtf8(block.description),
                                char(block.type)};
    return {Picture, picture.data(), 0, version};
}

void copyFromFrames(QVariantMap &metadata) {
    const QStringList there = ownTexts(metadata).keys();
    QStringList pictures;
    for (const Cid3Tag &frame : otherFrames(metadata)) {
        const QString name = nameOf(frame);
        if (frame.id == Picture)
            pictures += blockOf(frame);
        if (!name.isEmpty() && !there.contains(name, Qt::CaseInsensitive))
            setOwnText(metadata, name, Id3Text(frame).texts);
    }
    if (!pictures.isEmpty() && !there.contains(PictureText))
        setOwnText(metadata, PictureText, pictures);
}

void copyToFrames(QVariantMap &metadata) {
    QStringList there;
    for (const Cid3Tag &frame : otherFrames(metadata))
        there += frame.id == Picture ? PictureText : nameOf(frame);
    const int version = QMid3Converter::versionOf(metadata);
    Frames frames;
    for (const auto &[name, texts] : ownTexts(metadata).asKeyValueRange()) {
        if (there.contains(name, Qt::CaseInsensitive))
            continue;
        if (name == PictureText) {
            if (const auto cover = artworkIn(metadata); !cover.isNull())
                // Otherwise another picture would become the cover.
                frames.push_back(frameOf(textOf(cover), version));
            for (const QString &picture : texts)
                frames.push_back(frameOf(picture, version));
            continue;
        }
        const auto known = std::ranges::find_if(Names, [&name = name](const auto &entry) {
            return name.compare(entry.name, Qt::CaseInsensitive) == 0;
        });
        const quint32 id = known == std::end(Names) ? OwnText : known->id;
        Id3Text text(texts);
        text.description = name;
        frames.push_back({id, text.dataFor(id, version), 0, version});
    }
    if (!frames.empty())
        metadata[QMid3Converter::UnknownTags] =
            metadata[QMid3Converter::UnknownTags].toList() + QMid3Converter::listOf(frames);
}

/// Adds total numbers to the numbers of tracks and discs, if they are stored as separate texts.
QVariantMap withTotals(QVariantMap metadata) {
    const QMap<QString, QStringList> texts = ownTexts(metadata);
    const auto add = [&](const QString &number, const QStringList &totals) {
        for (const auto &[name, values] : texts.asKeyValueRange()) {
            const QString text = metadata[number].toString(), total = '/' + values.value(0);
            if (text.isEmpty() || !totals.contains(name, Qt::CaseInsensitive))
                continue;
            if (!text.contains('/'))
                metadata[number] = text + total;
            if (metadata[number].toString().endsWith(total))
                metadata.remove(OwnTexts + name);
        }
    };
    add(key::Track, {"TRACKTOTAL", "TOTALTRACKS"});
    for (const QString &name : texts.keys())
        if (name.compare("DISCNUMBER", Qt::CaseInsensitive) == 0)
            add(OwnTexts + name, {"DISCTOTAL", "TOTALDISCS"});
    return metadata;
}

/// Returns a description for data that many files contain, or an empty text for data that only programs know.
QString contentOf(quint32 id) {
    switch (id) {
    case fourChars("acid"):
        return Texts::tr("tempo and key of a loop");
    case fourChars("cart"):
        return Texts::tr("notes for radio stations");
    case fourChars("inst"):
    case fourChars("INST"):
        return Texts::tr("hints for samplers");
    case fourChars("COMM"):
        return Texts::tr("further comments");
    case fourChars("USLT"):
        return Texts::tr("further lyrics");
    case fourChars("PRIV"):
        return Texts::tr("data for one program alone");
    case fourChars("IPLS"):
    case fourChars("TIPL"):
    case fourChars("TMCL"):
        return Texts::tr("people who took part");
    case fourChars("IARL"):
        return Texts::tr("shelf mark");
    case fourChars("ISRF"):
        return Texts::tr("form of the original");
    case fourChars("IMED"):
        return Texts::tr("medium of the original");
    case fourChars("IENG"):
        return Texts::tr("sound engineer");
    case fourChars("ITCH"):
        return Texts::tr("technician");
    case fourChars("ICMS"):
        return Texts::tr("who commissioned it");
    case fourChars("IKEY"):
        return Texts::tr("keywords");
    case fourChars("GEOB"):
        return Texts::tr("attached files");
    case fourChars("UFID"):
    case fourChars("MCDI"):
        return Texts::tr("numbers by which databases know the sound");
    case fourChars("PCNT"):
        return Texts::tr("how often it was played");
    }
    return platform::lettersOf(id)[0] == 'W' ? Texts::tr("web addresses") : QString();
}

/// A list of losses without duplicates.
class Losses {
public:
    void add(const QString &sentence) {
        if (!_sentences.contains(sentence))
            _sentences += sentence;
    }
    void addPictures() { add(Texts::tr("Pictures beside the cover will be lost.")); }
    void addText(const QString &name) { _texts += name; }
    /// Adds a chunk, a frame or a block.
    void addData(quint32 id) {
        const QString name = QString::fromLatin1(platform::lettersOf(id)).trimmed(), what = contentOf(id);
        _data += what.isEmpty() ? name : QString("%1 (%2)").arg(what, name);
    }

    QStringList all() const {
        QStringList all;
        if (!_texts.isEmpty())
            all += Texts::tr("Tags of other programs will be lost: %1.").arg(listOf(_texts));
        if (!_data.isEmpty())
            all += Texts::tr("What other programs have stored will be lost: %1.").arg(listOf(_data));
        return all + _sentences;
    }

private:
    static QString listOf(QStringList names) {
        constexpr qsizetype Most = 5;
        names.removeDuplicates();
        return names.mid(0, Most).join(", ") + (names.size() > Most ? ", ..." : QString());
    }

    QStringList _sentences, _texts, _data;
};

void addFrames(const QVariantMap &metadata, bool keepsTexts, Losses &losses) {
    for (const Cid3Tag &frame : otherFrames(metadata)) {
        const QString name = nameOf(frame);
        if (frame.id == Rating)
            losses.add(Texts::tr("The rating will be lost."));
        else if (frame.id == Picture && !keepsTexts)
            losses.addPictures();
        else if (frame.id != Picture && name.isEmpty())
            losses.addData(frame.id);
        else if (!keepsTexts)
            losses.addText(name);
    }
}

void addOwnTexts(const QVariantMap &metadata, Losses &losses) {
    for (const QString &name : ownTexts(metadata).keys())
        if (name == PictureText)
            losses.addPictures();
        else if (!tellsLoudness(name)) // the loudness can be measured again
            losses.addText(name);
}

void addChunks(const QVariantMap &metadata, const char *key, Losses &losses) {
    constexpr quint32 OfRecorders[] = {fourChars("bext"), fourChars("iXML")}, Software = fourChars("ISFT");
    for (const KeptChunk &chunk : keptChunks(metadata, key))
        if (std::ranges::find(OfRecorders, chunk.id) != std::end(OfRecorders))
            losses.add(Texts::tr(
                "What the recorder noted will be lost, such as the time when the recording began."));
        else if (!chunk.content.isNull() && chunk.id != Software)
            losses.addData(chunk.id);
}

/// Adds the blocks, except for those with the WAV or AIFF file from which a FLAC file was made.
void addApplications(const QVariantMap &metadata, Losses &losses) {
    for (const QVariant &application : metadata[ApplicationsKey].toList())
        if (const QByteArray block = application.toByteArray();
            block.size() >= 4 && !block.startsWith("riff") && !block.startsWith("aiff"))
            losses.addData(qFromBigEndian<quint32>(block.constData()));
}

void addNotes(const QVariantMap &metadata, const QStringList &keys, Losses &losses) {
    const bool keepsNotes = keepsTag(keys, MarkerNotes), keepsTracks = keepsTag(keys, TrackOfDisc);
    for (const QMMarker &marker : markersIn(metadata)) {
        // The length of a marker for a track only shows where a pause begins.
        const bool isTrack = marker.notes.contains(TrackOfDisc);
        if (isTrack && !keepsTracks)
            losses.add(sentenceFor(FilePart::CueSheet));
        if (!isTrack && !marker.notes.contains(LinesOfTrack) && marker.length > 0 && !keepsNotes)
            losses.add(sentenceFor(FilePart::Regions));
        if (marker.notes.contains("note") && !keepsNotes)
            losses.add(sentenceFor(FilePart::Notes));
    }
}

void addChapterNotes(const QVariantMap &metadata, const QStringList &keys, Losses &losses) {
    const bool keepsAll = keepsTag(keys, LinkOfChapter), keepsNotes = keepsTag(keys, ChapterNotes);
    if (!keepsAll && QMid3Converter::hasChapterPictures(metadata))
        losses.add(Texts::tr("The pictures of chapters will be lost."));
    for (const QMMarker &marker : markersIn(metadata)) {
        if (marker.notes.contains(LinesOfTrack) && !keepsNotes)
            losses.add(sentenceFor(FilePart::CueSheet));
        if (marker.notes.contains(LinkOfChapter) && !keepsAll && !keepsNotes)
            losses.add(Texts::tr("The links of chapters will be lost."));
    }
}

} // namespace

bool keepsTag(const QStringList &keys, const QString &key) {
    return std::ranges::any_of(keys, [&](const QString &start) { return key.startsWith(start); });
}

QMap<QString, QStringList> ownTexts(const QVariantMap &metadata) {
    QMap<QString, QStringList> texts;
    for (auto text = metadata.lowerBound(OwnTexts); text != metadata.end() && text.key().startsWith(OwnTexts);
         ++text)
        texts[text.key().mid(qstrlen(OwnTexts))] =
            text->typeId() == QMetaType::QVariantList ? text->toStringList() : QStringList(text->toString());
    return texts;
}

void setOwnText(QVariantMap &metadata, const QString &name, const QStringList &texts) {
    const bool isPicture = name.compare(PictureText, Qt::CaseInsensitive) == 0;
    const QVariantList several(texts.begin(), texts.end());
    metadata[OwnTexts + (isPicture ? PictureText : name)] =
        several.size() == 1 ? several.front() : QVariant(several);
}

void removeOwnTexts(QVariantMap &metadata, const QStringList &names) {
    const auto isAmongThem = [&](QString name) {
        return names.contains(name.removeIf([](QChar letter) { return !letter.isLetter(); }).toUpper());
    };
    for (const QString &name : ownTexts(metadata).keys())
        if (isAmongThem(name))
            metadata.remove(OwnTexts + name);
    QMid3Converter::removeFrames(metadata, [&](const Cid3Tag &frame) {
        return isAmongThem(frame.id == OwnText ? Id3Text(frame).description
                                               : QString::fromLatin1(platform::lettersOf(frame.id)));
    });
}

std::optional<QString> recordingOf(const QMMarker &marker) {
    for (const char *note : {TrackOfDisc, LinesOfTrack})
        if (marker.notes.contains(note))
            return marker.notes[note].toMap()["recording"].toString();
    return {};
}

QVariantMap withOtherTagsFor(const QStringList &keys, QVariantMap metadata) {
    const bool hasFrames = keepsTag(keys, QMid3Converter::UnknownTags), hasTexts = keepsTag(keys, OwnTexts);
    if (!keepsTag(keys, TotalTexts))
        metadata = withTotals(metadata);
    if (hasTexts && !hasFrames)
        copyFromFrames(metadata);
    else if (hasFrames && !hasTexts)
        copyToFrames(metadata);
    return metadata;
}

QStringList otherTagsLost(const QVariantMap &metadata, const QStringList &keys) {
    const bool hasFrames = keepsTag(keys, QMid3Converter::UnknownTags), hasTexts = keepsTag(keys, OwnTexts);
    Losses losses;
    if (!hasFrames)
        addFrames(metadata, hasTexts, losses);
    if (!hasTexts && !hasFrames)
        addOwnTexts(withTotals(metadata), losses);
    // The blocks also contain the chunks of the file from which a FLAC file was made.
    const bool hasBlocks = metadata.contains(ApplicationsKey) && keepsTag(keys, ApplicationsKey);
    for (const char *key : {KeptWaveChunks, KeptWaveInfo, KeptAiffChunks})
        if (!hasBlocks && !keepsTag(keys, key))
            addChunks(metadata, key, losses);
    if (!keepsTag(keys, ApplicationsKey))
        addApplications(metadata, losses);
    if (!keepsTag(keys, KeptWaveChunks) && loopsFor(metadata, 1))
        losses.add(sentenceFor(FilePart::Loops));
    addNotes(metadata, keys, losses);
    addChapterNotes(metadata, keys, losses);
    return losses.all();
}
