#include "framework/formats/QMGenericWriter.h"

#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"
#include "platform/system/UserDefaults.h"

using platform::AudioBuffers;
using platform::Result;

bool QMGenericWriter::setSpeakers(uint32_t mask, int channels) {
    if (!_format.hasPlaces(mask, channels))
        return false;
    _speakers = mask;
    return true;
}

Result<> QMGenericWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _metadata = metadata;
    const platform::FileType type{_format.types.empty() ? 0 : _format.types.front(),
                                  platform::fourChars("VLPR")};
    _file = std::make_unique<CFile>(CFileRec(path, type), CFile::ReadWrite);
    if (!_file->IsValid())
        return platform::errorWithCode(_file->LastError());
    _encoder = _plug->CreateSoundEncoder(*_file, _format);
    return {};
}

Result<> QMGenericWriter::startWriteData(int64_t, const QMSoundQuality &quality, int64_t &) {
    _quality = quality;
    _metadata.insert(_format.settingsFor(_metadata, quality));
    if (_format.settings.contains(key::BitDepth) && !platform::UserDefaults::standard().boolean("QMNoDither"))
        setDitheringLevel(_metadata[key::BitDepth].toInt());
    if (_speakers)
        _encoder->setSpeakers(_speakers);
    return fileResult(_encoder->StartSaveSound(quality, _metadata));
}

Result<> QMGenericWriter::writeBlock(const void *samples, int64_t bytes) {
    const int64_t frames = bytes / _quality.sample();
    if (_quality.bytes() == 4)
        return fileResult(_encoder->SaveBlock(static_cast<const float *>(samples), frames));

    const platform::StreamDescription floats =
        QMSoundQuality(_quality.rate(), 4, _quality.channels()).format();
    if (_floats.frames() < frames)
        _floats = platform::AudioBlock(floats, frames);
    platform::convertSamples(_quality.format(),
                             AudioBuffers(const_cast<void *>(samples), bytes, _quality.channels()), floats,
                             _floats.buffers(), frames);
    return fileResult(_encoder->SaveBlock(_floats.buffers().samples<float>(0), frames));
}

Result<> QMGenericWriter::flush() {
    const Result<> flushed = _encoder->flush();
    _file->WriteBlock(nullptr, _file->GetMarker(), 0); // writes the data that the stream still buffers
    return fileResult(flushed);
}

Result<> QMGenericWriter::endWriteData() { return fileResult(_encoder->FinishSaveSound()); }

Result<> QMGenericWriter::endWrite() {
    _encoder.reset();
    _file->CloseFile();
    return fileResult({});
}

/// Prefers the error of the file, which tells the user more than that of the encoder.
Result<> QMGenericWriter::fileResult(const Result<> &step) {
    if (Result<> result = resultOf(*_file); !result)
        return result;
    return step;
}
