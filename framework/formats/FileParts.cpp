#include "framework/formats/FileParts.h"

#include "framework/formats/MetadataKeys.h"
#include "framework/formats/OtherSounds.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace {

constexpr char Key[] = "QMFileParts", KeyOfFilm[] = "QMPartsOfFilm", SizeOfFilm[] = "QMFilmSize";

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(FileParts)
};

void note(QVariantMap &metadata, const char *key, FilePart part) {
    QVariantList parts = metadata[key].toList();
    if (!parts.contains(int(part)))
        parts.push_back(int(part));
    metadata[key] = parts;
}

} // namespace

QString sentenceFor(FilePart part) {
    switch (part) {
    case FilePart::CueSheet:
        return Texts::tr("The cue sheet will be lost, with the numbers and pauses of its tracks.");
    case FilePart::Notes:
        return Texts::tr("The notes of markers will be lost.");
    case FilePart::Regions:
        return Texts::tr("Regions will become markers without a length.");
    case FilePart::OtherChunks:
        return Texts::tr("Large data that another program has stored in the file will be lost.");
    case FilePart::Picture:
        return Texts::tr("The picture of the film will be missing.");
    case FilePart::Subtitles:
        return Texts::tr("The subtitles of the film will be missing.");
    case FilePart::Data:
        return Texts::tr("Data that a camera has stored beside the film will be missing.");
    case FilePart::OtherSounds:
        return Texts::tr("Other sounds in the file will be missing.");
    case FilePart::Loops:
        return Texts::tr("Loops and other hints for samplers will be lost.");
    case FilePart::FineSamples:
        return Texts::tr("The samples will be rounded to 24 bits.");
    case FilePart::Encoding:
        return Texts::tr(
            "The sound will be encoded in another way, since Velmora cannot write the present one.");
    case FilePart::TimedLyrics:
        return Texts::tr("Lyrics that are shown line by line while the sound plays will be lost.");
    }
    return {};
}

void notePart(QVariantMap &metadata, FilePart part) { note(metadata, Key, part); }

void notePartOfFilm(QVariantMap &metadata, FilePart part) { note(metadata, KeyOfFilm, part); }

void noteFilm(QVariantMap &metadata, const QString &path) {
    metadata[key::Film] = QFileInfo(path).absoluteFilePath();
    metadata[SizeOfFilm] = QFileInfo(path).size();
}

void leaveFilm(QVariantMap &metadata) { metadata.remove(SizeOfFilm); }

bool isFilmThere(const QVariantMap &metadata) {
    return metadata[SizeOfFilm] == QFileInfo(metadata[key::Film].toString()).size();
}

void forgetPart(QVariantMap &metadata, FilePart part) {
    QVariantList parts = metadata[Key].toList();
    parts.removeAll(int(part));
    metadata[Key] = parts;
}

void forgetParts(QVariantMap &metadata) { metadata.remove(Key); }

bool hasPart(const QVariantMap &metadata, FilePart part) {
    return metadata[Key].toList().contains(int(part));
}

QStringList partsLost(const QVariantMap &metadata) {
    QStringList sentences;
    for (const QVariant &value : metadata[Key].toList()) {
        const auto part = FilePart(value.toInt());
        const QStringList named = part == FilePart::OtherSounds ? otherSoundsLost(metadata) : QStringList();
        sentences += named.isEmpty() ? QStringList(sentenceFor(part)) : named;
    }
    return sentences;
}

QStringList partsOfFilmLost(const QVariantMap &metadata) {
    QStringList sentences;
    for (const QVariant &part : metadata[KeyOfFilm].toList())
        sentences += sentenceFor(FilePart(part.toInt()));
    return sentences;
}
