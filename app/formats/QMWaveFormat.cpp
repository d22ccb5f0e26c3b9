#include "app/formats/QMWaveFormat.h"

#include "app/formats/QMWaveReader.h"
#include "app/formats/QMWaveWriter.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/Cid3Header.h"
#include "platform/base/FourChars.h"

using platform::fourChars;

std::vector<uint32_t> QMWaveFormat::fileTypes() const { return {fourChars("WAVE"), fourChars("WAV ")}; }

bool QMWaveFormat::recognises(QByteArrayView beginning) const {
    CIOHandle stream(beginning.toByteArray());
    Cid3Header().ParseFromStream(stream); // which some programs put in front
    const QByteArray form = stream.ReadBytes(12);
    return form.endsWith("WAVE") &&
           (form.startsWith("RIFF") || form.startsWith("RF64") || form.startsWith("BW64"));
}

std::unique_ptr<QMSoundFormatReader> QMWaveFormat::reader() const { return std::make_unique<QMWaveReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMWaveFormat::writer() const { return std::make_unique<QMWaveWriter>(); }
