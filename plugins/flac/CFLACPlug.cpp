#include "plugins/flac/CFLACPlug.h"

#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMGenericFormat.h"
#include "platform/base/FourChars.h"
#include "plugins/flac/CFLACDecoder.h"
#include "plugins/flac/CFLACEncoder.h"

using platform::fourChars;

std::vector<CFormatDescriptor> CFLACPlug::GetFormats() const {
    return {{.name = "FLAC",
             .localName = "FLAC",
             .extensions = {"flac"},
             .types = {fourChars("FLAC"), fourChars("flac")},
             .keepsArtwork = true,
             .settings = {{"QMFlacquality", 5}, {"QMBitdepth", 16}},
             .settingsForm = "FLACSettings",
             .settingsKey = "QMFLACSettings"}};
}

std::unique_ptr<CSoundDecoder> CFLACPlug::CreateSoundDecoder(CFile &file) const {
    return std::make_unique<CFLACDecoder>(file);
}

std::unique_ptr<CSoundEncoder> CFLACPlug::CreateSoundEncoder(CFile &file, const CFormatDescriptor &) const {
    return std::make_unique<CFLACEncoder>(file);
}

void loadPlug() { QMGenericFormat::addFormats(std::make_shared<CFLACPlug>()); }
