#include "app/formats/QMWaveFormat.h"

#include "app/formats/QMWaveReader.h"
#include "app/formats/QMWaveWriter.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/FourChars.h"

#include <algorithm>

using platform::fourChars;

std::vector<uint32_t> QMWaveFormat::fileTypes() const { return {fourChars("WAVE"), fourChars("WAV ")}; }

bool QMWaveFormat::recognises(QByteArrayView beginning) const {
    return beginning.sliced(std::min<qsizetype>(beginning.size(), 8)).startsWith("WAVE") &&
           (beginning.startsWith("RIFF") || beginning.startsWith("RF64") || beginning.startsWith("BW64"));
}

QStringList QMWaveFormat::otherTags() const {
    return {QMid3Converter::UnknownTags, LinkOfChapter, KeptWaveChunks, KeptWaveInfo, MarkerNotes};
}

std::unique_ptr<QMSoundFormatReader> QMWaveFormat::reader() const { return std::make_unique<QMWaveReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMWaveFormat::writer() const { return std::make_unique<QMWaveWriter>(); }
