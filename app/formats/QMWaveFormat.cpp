#include "app/formats/QMWaveFormat.h"

#include "app/formats/QMWaveReader.h"
#include "app/formats/QMWaveWriter.h"
#include "platform/base/FourChars.h"

using platform::fourChars;

std::vector<uint32_t> QMWaveFormat::fileTypes() const { return {fourChars("WAVE"), fourChars("WAV ")}; }

std::unique_ptr<QMSoundFormatReader> QMWaveFormat::reader() const { return std::make_unique<QMWaveReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMWaveFormat::writer() const { return std::make_unique<QMWaveWriter>(); }
