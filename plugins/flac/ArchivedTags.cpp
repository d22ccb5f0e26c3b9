#include "plugins/flac/ArchivedTags.h"

#include "framework/formats/Artwork.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/CTempFile.h"
#include "framework/model/QMDataFragment.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/Files.h"

#include <QtEndian>
#include <algorithm>

using Markers = QMMarkerList::Markers;

namespace {

constexpr qsizetype HeaderBytes = 8, FormBytes = 12;

/// A kind of file in the blocks: the beginning of all block names, which is followed by a chunk, and the
/// names of its parts.
struct Kind {
    QByteArray blocks, format, form, sound;
    quint32 (*size)(const void *);
    void (*setSize)(quint32, void *);

    bool isIn(const QByteArray &block) const {
        return block.startsWith(blocks) && block.size() >= blocks.size() + HeaderBytes;
    }
    QByteArray chunkIn(const QByteArray &block) const { return block.mid(blocks.size()); }
};
const Kind Kinds[] = {{"riff", "WAVE", "RIFF", "data", qFromLittleEndian<quint32>, qToLittleEndian<quint32>},
                      {"aiff", "AIFF", "FORM", "SSND", qFromBigEndian<quint32>, qToBigEndian<quint32>}};

/// Returns whether the chunk contains markers, or their names, notes or colours.
bool hasMarkers(const QByteArray &chunk) {
    const QByteArray type = chunk.mid(HeaderBytes, 4);
    return chunk.startsWith("cue ") || chunk.startsWith("MARK") ||
           (chunk.startsWith("LIST") && type == "adtl") || (chunk.startsWith("APPL") && type == "VLII");
}

/// Returns the whole file without its samples.
QByteArray fileFrom(const QVariantList &applications, const Kind &kind) {
    const QByteArray noSound =
        kind.sound == "SSND" ? QByteArray("\0\0\0\x8", 4) + QByteArray(8, '\0') : QByteArray(4, '\0');
    QByteArray file;
    for (const QVariant &application : applications) {
        const QByteArray block = application.toByteArray(), chunk = kind.chunkIn(block);
        if (!kind.isIn(block) || chunk.startsWith("ds64"))
            continue;
        if (file.isEmpty()) // the first block only contains the beginning of the file
            file = kind.form + QByteArray(4, '\0') + chunk.mid(HeaderBytes, FormBytes - HeaderBytes);
        else
            file += chunk.startsWith(kind.sound) ? kind.sound + noSound : chunk;
    }
    if (!file.isEmpty())
        kind.setSize(quint32(file.size() - HeaderBytes), file.data() + 4);
    return file;
}

/// Writes the bytes to a temporary file, and calls a function with it.
template <class Function> void withFile(const QByteArray &bytes, const Function &function) try {
    CTempFile file;
    file.Store(bytes.constData(), 0, bytes.size());
    function(file.GetFileRec().GetFullName());
} catch (const QMStorageError &) { // the sound is still usable without markers
}

std::vector<QByteArray> chunksIn(const QString &path, const Kind &kind) {
    std::vector<QByteArray> chunks;
    const QByteArray file = platform::readFile(path).value_or(QByteArray());
    for (qsizetype start = FormBytes; start + HeaderBytes <= file.size();) {
        const quint32 size = kind.size(file.constData() + start + 4);
        chunks.push_back(file.mid(start, HeaderBytes + size + size % 2));
        start += HeaderBytes + size + size % 2;
    }
    return chunks;
}

/// Returns the chunks with markers as blocks.
QVariantList chunksFor(const Markers &markers, const QVariantList &applications, const Kind &kind) {
    QVariantList blocks;
    const auto format = QMSoundFormatManager::sharedInstance().formatForName(kind.format);
    QVariantMap metadata;
    setMarkers(metadata, markers);
    withFile(fileFrom(applications, kind), [&](const QString &path) {
        QMTaskController none;
        if (!format->setMetadata(metadata, path, path, none))
            return;
        for (const QByteArray &chunk : chunksIn(path, kind))
            if (hasMarkers(chunk))
                blocks += kind.blocks + chunk;
    });
    return blocks;
}

/// Returns whether there was anything to change.
bool changeTexts(QVariantMap &archived, const QVariantMap &metadata) {
    const QVariantMap before = metadata[TextsOfFile].toMap();
    bool isChanged = false;
    for (const QString &key : QMid3Converter::textKeys()) {
        const QString text = metadata[key].toString();
        if (!archived.contains(key) || archived[key] == text || before[key].toString() == text)
            continue;
        isChanged = true;
        if (text.isEmpty())
            archived.remove(key);
        else
            archived[key] = text;
    }
    if (archived.contains(key::Artwork) && artworkIn(metadata).isNull()) {
        isChanged = true;
        archived.remove(key::Artwork);
    }
    return isChanged;
}

/// Returns what tells a chunk from others: its name, and the type of a list.
QByteArray nameOf(const QByteArray &chunk) {
    return chunk.startsWith("LIST") ? "LIST" + chunk.mid(HeaderBytes, 4) : chunk.left(4);
}

/// Returns blocks with the chunks of a file in the places of their old ones. Samples and their form stay.
QVariantList withChunks(const QVariantList &blocks, std::vector<QByteArray> chunks, const Kind &kind) {
    const QByteArrayList stay = {kind.form, "RF64", "ds64", "fmt ", "COMM", kind.sound};
    QVariantList changed;
    for (const QVariant &block : blocks) {
        const QByteArray old = block.toByteArray(), name = nameOf(kind.chunkIn(old));
        const auto chunk = std::ranges::find(chunks, name, nameOf);
        if (!kind.isIn(old) || stay.contains(name)) {
            changed += block;
        } else if (chunk != chunks.end()) {
            changed += kind.blocks + *chunk;
            chunks.erase(chunk);
        }
    }
    return changed;
}

} // namespace

QVariantMap archivedMetadata(const QVariantList &applications) {
    QVariantMap metadata;
    for (const Kind &kind : Kinds) {
        const QByteArray file = fileFrom(applications, kind);
        if (file.isEmpty())
            continue;
        const auto format = QMSoundFormatManager::sharedInstance().formatForName(kind.format);
        withFile(file, [&](const QString &path) {
            QVariantMap found = format->metadataForFile(path).value_or(QVariantMap());
            if (std::ranges::none_of(chunksIn(path, kind), hasMarkers))
                found.remove(key::Markers); // those in an ID3 tag don't follow changes
            found.insert(metadata);
            metadata = found;
        });
    }
    return metadata;
}

QVariantList withArchivedMarkers(const QVariantList &applications, const Markers &markers) {
    QVariantList blocks = applications;
    for (const Kind &kind : Kinds) {
        blocks.removeIf([&](const QVariant &block) {
            return kind.isIn(block.toByteArray()) && hasMarkers(kind.chunkIn(block.toByteArray()));
        });
        const auto sound = std::ranges::find_if(blocks, [&](const QVariant &block) {
            return block.toByteArray().startsWith(kind.blocks + kind.sound);
        });
        if (sound == blocks.end() || markers.empty())
            continue;
        const auto place = sound - blocks.begin();
        const QVariantList added = chunksFor(markers, blocks, kind);
        blocks = blocks.first(place) + added + blocks.sliced(place);
    }
    return blocks;
}

QVariantList withArchivedTexts(const QVariantList &applications, const QVariantMap &metadata) {
    QVariantList blocks = applications;
    for (const Kind &kind : Kinds) {
        if (std::ranges::none_of(blocks,
                                 [&](const QVariant &block) { return kind.isIn(block.toByteArray()); }))
            continue;
        const auto format = QMSoundFormatManager::sharedInstance().formatForName(kind.format);
        withFile(fileFrom(blocks, kind), [&](const QString &path) {
            QMTaskController none;
            auto archived = format->metadataForFile(path);
            if (archived && changeTexts(*archived, metadata) &&
                format->setMetadata(*archived, path, path, none))
                blocks = withChunks(blocks, chunksIn(path, kind), kind);
        });
    }
    return blocks;
}
