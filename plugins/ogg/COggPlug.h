#pragma once

#include "framework/formats/CFilePlug.h"

/// Ogg Vorbis files.
class COggPlug : public CFilePlug {
public:
    std::vector<CFormatDescriptor> GetFormats() const override;
    bool EditPersonalData(QVariantMap &settings, const CFormatDescriptor &format) const override;
    std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const override;
    std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file,
                                                      const CFormatDescriptor &format) const override;
};
