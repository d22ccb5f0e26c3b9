#include "app/formats/QMWaveFormat.h"

#include "app/formats/QMWaveReader.h"
#include "app/formats/QMWaveWriter.h"
#include "platform/base/FourChars.h"

#include <algorithm>

using platform::fourChars;

std::vector<uint32_t> QMWaveFormat::fileTypes() const { return {fourChars("WAVE"), fourChars("WAV ")}; }

bool QMWaveFormat::recognises(QByteArrayView beginning) const {
    return beginning.sliced(std::min<qsizetype>(beginning.size(), 8)).startsWith("WAVE") &&
           (beginning.startsWith("RIFF") || beginning.startsWith("RF64") || beginning.startsWith("BW64"));
}

std::unique_ptr<QMSoundFormatReader> QMWaveFormat::reader() const { return std::make_unique<QMWaveReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMWaveFormat::writer() const { return std::make_unique<QMWaveWriter>(); }
