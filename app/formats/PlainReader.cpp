#include "app/formats/PlainReader.h"

#include "app/formats/FileFragment.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/Errors.h"

using platform::Result;

Result<PlainReader::Contents> PlainReader::readAllButSamples(CFile &file, QVariantMap &metadata) {
    Cid3Header leadingTag;
    if (leadingTag.ParseFromStream(file))
        QMid3Converter::extractMetadata(metadata, leadingTag);
    return readHead(file, metadata);
}

Result<QMSoundFormatReader::Tracks> PlainReader::readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                                   QMProcessing &task) {
    const auto file = std::make_shared<SourceFile>(path);
    if (!file->IsValid())
        return platform::errorWithCode(file->LastError());
    const Result<Contents> contents = readAllButSamples(*file, metadata);
    if (!contents)
        return readWithOtherReader(path, metadata, task).value_or(contents.error());
    file->LastError(); // clears errors, because incomplete tags don't matter
    return readTracks(file, contents->samples, contents->tracks, task);
}

std::optional<QVariantMap> PlainReader::readMetadata(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    QVariantMap metadata;
    if (!file.IsValid() || (!readAllButSamples(file, metadata) && !_hasOtherCodec))
        return {};
    return metadata;
}
