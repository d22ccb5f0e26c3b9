#include "framework/formats/QMGenericFormat.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMGenericReader.h"
#include "framework/formats/QMGenericWriter.h"
#include "framework/formats/QMSoundFormatManager.h"

void QMGenericFormat::addFormats(const Plug &plug) {
    for (const CFormatDescriptor &format : plug->GetFormats())
        QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMGenericFormat>(plug, format));
}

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
