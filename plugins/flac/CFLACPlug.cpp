#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMGenericFormat.h"
#include "platform/base/FourChars.h"
#include "plugins/flac/CFLACDecoder.h"
#include "plugins/flac/CFLACEncoder.h"

using platform::fourChars;

namespace {

/// FLAC files, which are compressed without loss.
class CFLACPlug : public CFilePlug {
public:
    std::vector<CFormatDescriptor> GetFormats() const override {
        return {{.name = "FLAC",
                 .localName = "FLAC",
                 .extensions = {"flac"},
                 .types = {fourChars("FLAC"), fourChars("flac")},
                 .keepsArtwork = true,
                 .settings = {{"QMFlacquality", 5}, {"QMBitdepth", 16}},
                 .settingsForm = "FLACSettings",
                 .settingsKey = "QMFLACSettings"}};
    }
    std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const override {
        return std::make_unique<CFLACDecoder>(file);
    }
    std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file, const CFormatDescriptor &) const override {
        return std::make_unique<CFLACEncoder>(file);
    }
};

} // namespace

void loadPlug() { QMGenericFormat::addFormats(std::make_shared<CFLACPlug>()); }
