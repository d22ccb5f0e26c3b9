#include "framework/formats/QMGenericFormat.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMGenericReader.h"
#include "framework/formats/QMGenericWriter.h"

std::unique_ptr<QMSoundFormatReader> QMGenericFormat::reader() const {
    return std::make_unique<QMGenericReader>(_plug);
}

std::unique_ptr<QMSoundFormatWriter> QMGenericFormat::writer() const {
    return std::make_unique<QMGenericWriter>(_plug, descriptor());
}

std::optional<QVariantMap> QMGenericFormat::metadataForFile(const QString &path) const {
    CFile file(CFileRec(path), CFile::ReadOnly);
    QVariantMap metadata;
    if (!file.IsValid() || !_plug->CreateSoundDecoder(file)->StartReadSound(metadata))
        return {};
    return metadata;
}

bool QMGenericFormat::editSettings(QVariantMap &settings) const {
    return _plug->EditPersonalData(settings, descriptor());
}
