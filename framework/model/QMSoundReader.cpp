#include "framework/model/QMSoundReader.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundMixing.h"
#include "platform/base/Errors.h"

#include <algorithm>

std::shared_ptr<QMSoundReader> QMSoundReader::readSound(const std::shared_ptr<const QMSound> &sound) {
    return readSound(sound, {0, sound->length()});
}

std::shared_ptr<QMSoundReader> QMSoundReader::readSound(const std::shared_ptr<const QMSound> &sound,
                                                        const QMSoundSelection &selection) {
    return std::make_shared<QMSoundReader>(sound, selection);
}

std::shared_ptr<QMSoundReader>
QMSoundReader::readSoundFromInsertion(const std::shared_ptr<const QMSound> &sound) {
    auto reader = readSound(sound, {});
    reader->_fromInsertion = true;
    return reader;
}

QMSoundReader::QMSoundReader(const std::shared_ptr<const QMSound> &sound, const QMSoundSelection &selection) :
    _source(sound), _range(selection), _position(selection.start()) {}

void QMSoundReader::setSelection(const QMSoundSelection &selection) {
    const std::lock_guard lock(_mutex);
    _range = selection;
    _position = selection.start();
}

std::optional<QMSoundData> QMSoundReader::data() const {
    const std::lock_guard lock(_mutex);
    const QMSoundData data = _source->data();
    const QMSoundSelection rest(_position, _range.end(), _range.mask());
    const int channels = data.quality().channels();
    if (rest != rest.within(data.length()) || rest.numberSelected(channels) < channels)
        return {};
    return data.part(rest.start(), rest.end());
}

platform::StreamDescription QMSoundReader::format() const {
    const std::lock_guard lock(_mutex);
    return _source->quality().qualityForSelection(_range).format();
}

void QMSoundReader::start() {
    if (_fromInsertion) {
        QMSoundSelection selected = _source->selection();
        if (selected.isEmpty())
            selected.setEnd(_source->length());
        setSelection(selected);
    }
    const std::lock_guard lock(_mutex);
    _error.reset();
}

void QMSoundReader::stop() {
    const std::lock_guard lock(_mutex);
    _position = _range.start();
}

bool QMSoundReader::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const std::lock_guard lock(_mutex);
    const QMSoundData data = _source->data();
    const QMSoundQuality quality = data.quality();
    const int channels = _range.numberSelected(quality.channels());
    const int64_t frameBytes = int64_t(channels) * quality.bytes();
    if (frameBytes == 0) {
        frames = 0;
        return false;
    }
    frames =
        std::clamp<int64_t>(std::min(_range.end() - _position, buffers[0].bytes / frameBytes), 0, frames);
    if (frames == 0)
        return false;
    try {
        if (channels == quality.channels()) {
            data.read(buffers[0].data, _position, frames);
        } else {
            _allChannels.resize(std::max(_allChannels.size(), size_t(frames * quality.sample())));
            data.read(_allChannels.data(), _position, frames);
            copyChannels(_allChannels.data(), quality, _range.mask(), buffers[0].data,
                         quality.qualityForSelection(_range), QMSoundSelection::AllChannels, frames);
        }
    } catch (const QMStorageError &error) {
        _error = platform::errorWithText(error.what());
        frames = 0;
        return false;
    }
    _position += frames;
    return true;
}

std::optional<platform::Error> QMSoundReader::error() const {
    const std::lock_guard lock(_mutex);
    return _error;
}

int64_t QMSoundReader::approximateFrames() const {
    const std::lock_guard lock(_mutex);
    return _range.length();
}

double QMSoundReader::approximatePos() const {
    const std::lock_guard lock(_mutex);
    return _range.isEmpty() ? 1 : double(_position - _range.start()) / double(_range.length());
}

int64_t QMSoundReader::currentPos() const {
    const std::lock_guard lock(_mutex);
    return _position;
}

void QMSoundReader::jumpTo(int64_t position) {
    const std::lock_guard lock(_mutex);
    _position = std::min(position, _range.end());
}
