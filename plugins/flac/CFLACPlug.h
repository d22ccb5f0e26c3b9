#pragma once

#include "framework/formats/CFilePlug.h"

/// FLAC files, which are compressed without loss.
class CFLACPlug : public CFilePlug {
public:
    std::vector<CFormatDescriptor> GetFormats() const override;
    std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const override;
    std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file,
                                                      const CFormatDescriptor &format) const override;
};
