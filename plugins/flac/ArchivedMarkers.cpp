#include "plugins/flac/ArchivedMarkers.h"

#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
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

bool hasMarkers(const QByteArray &chunk) {
    return chunk.startsWith("cue ") || chunk.startsWith("MARK") ||
           (chunk.startsWith("LIST") && chunk.mid(HeaderBytes).startsWith("adtl"));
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

Markers markersFrom(const QVariantList &applications, const Kind &kind) {
    Markers markers;
    const auto format = QMSoundFormatManager::sharedInstance().formatForName(kind.format);
    withFile(fileFrom(applications, kind), [&](const QString &path) {
        if (const auto metadata = format->metadataForFile(path))
            markers = markersIn(*metadata);
    });
    return markers;
}

/// Returns the chunks with markers as blocks.
QVariantList chunksFor(const Markers &markers, const QVariantList &applications, const Kind &kind) {
    QVariantList blocks;
    const auto format = QMSoundFormatManager::sharedInstance().formatForName(kind.format);
    const QVariantMap metadata = {
        {"QMMarkerList", platform::archivedValue(std::make_shared<QMMarkerList>(markers))}};
    withFile(fileFrom(applications, kind), [&](const QString &path) {
        QMTaskController none;
        if (!format->setMetadata(metadata, path, path, none))
            return;
        const QByteArray file = platform::readFile(path).value_or(QByteArray());
        for (qsizetype start = FormBytes; start + HeaderBytes <= file.size();) {
            const quint32 size = kind.size(file.constData() + start + 4);
            const QByteArray chunk = file.mid(start, HeaderBytes + size + size % 2);
            if (hasMarkers(chunk))
                blocks += kind.blocks + chunk;
            start += HeaderBytes + size + size % 2;
        }
    });
    return blocks;
}

} // namespace

Markers archivedMarkers(const QVariantList &applications) {
    for (const Kind &kind : Kinds)
        if (std::ranges::any_of(applications, [&](const QVariant &block) {
                return kind.isIn(block.toByteArray()) && hasMarkers(kind.chunkIn(block.toByteArray()));
            }))
            return markersFrom(applications, kind);
    return {};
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
