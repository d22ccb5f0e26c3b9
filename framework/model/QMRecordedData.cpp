/*
 * Writes recorded frames to files and keeps, for the whole sound and for each of several tracks, a
 * list of fragments that refer to them. append() stores the frames first and only then, under the
 * mutex, counts them, so readers never get a length that the files don't have yet. The newest
 * stretch stays open and grows; when it is closed, each part gets a lasting fragment for it.
 * dataOf() returns these fragments with a temporary one for the open stretch.
 */
#include "framework/model/QMRecordedData.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/RecordedFile.h"
#include "platform/base/Errors.h"

#include <algorithm>

// In bytes. With 4 bytes in a frame, as in 16-bit stereo, a stretch is closed once it has
// 8,388,608 frames.
static constexpr int64_t LongestStretch = 32 << 20;

namespace {

class RecordedFragment : public QMDataFragment {
public:
    RecordedFragment(const QMSummary &summary, int64_t frames, const std::shared_ptr<RecordedFile> &file,
                     int64_t start) :
        QMDataFragment(summary, frames), _file(file), _start(start) {}

    void readData(void *to, int64_t offset, int64_t bytes) const override {
        _file->read(to, _start + offset, bytes);
    }

private:
    const std::shared_ptr<RecordedFile> _file;
    const int64_t _start;
};

/// Some of the channels of a stretch.
class TrackFragment : public RecordedFragment {
public:
    TrackFragment(const QMSummary &summary, int64_t frames, const std::shared_ptr<RecordedFile> &file,
                  int64_t start, const QMSoundQuality &quality, const std::vector<int> &channels) :
        RecordedFragment(summary, frames, file, start), _quality(quality), _channels(channels) {}

    // Offset and size count bytes of the picked channels and must be whole frames. For one 16-bit
    // channel out of four, offset 100 is frame 50, which is 400 bytes into the stretch. Working in
    // blocks of 16,384 frames limits the temporary buffers.
    void readData(void *to, int64_t offset, int64_t bytes) const override {
        constexpr int64_t Most = 1 << 14; // in frames
        const int64_t frameBytes = _quality.bytes() * int64_t(_channels.size());
        std::vector<std::byte> frames, picked;
        auto *next = static_cast<std::byte *>(to);
        const int64_t end = (offset + bytes) / frameBytes;
        for (int64_t at = offset / frameBytes; at < end; at += Most) {
            frames.resize(size_t(std::min(Most, end - at) * _quality.sample()));
            RecordedFragment::readData(frames.data(), at * _quality.sample(), int64_t(frames.size()));
            pickChannels(frames, _quality, _channels, picked);
            next = std::ranges::copy(picked, next).out;
        }
    }

private:
    const QMSoundQuality _quality; ///< of the file, with all channels
    const std::vector<int> _channels;
};

} // namespace

QMRecordedData::QMRecordedData(const QMSoundQuality &quality, int64_t largestFile, const Tracks &tracks) :
    _quality(quality), _largestFile(largestFile), _speakers(tracks.speakers), _parts{{quality, {}}} {
    // With fewer than two tracks only part 0 exists, and track() returns that.
    if (tracks.channels.size() < 2)
        return;
    for (const std::vector<int> &channels : tracks.channels)
        _parts.push_back({{quality.rate(), quality.bytes(), int(channels.size())}, channels});
}

QMRecordedData::~QMRecordedData() = default;

// Reads _last, so the caller must hold the mutex.
std::shared_ptr<const QMDataFragment> QMRecordedData::lastFragment(const Part &part) const {
    const auto &[file, start, frames] = _last;
    if (part.channels.empty())
        return std::make_shared<const RecordedFragment>(part.summary, frames, file, start);
    return std::make_shared<const TrackFragment>(part.summary, frames, file, start, _quality, part.channels);
}

platform::Result<> QMRecordedData::append(const void *frames, int64_t count) try {
    const int64_t bytes = count * _quality.sample();
    std::shared_ptr<RecordedFile> file = _last.file;
    if (!_files) {
        const std::lock_guard lock(_mutex);
        _files = std::make_shared<RecordingFiles>();
        if (!_tag.isEmpty())
            _files->setTag(_tag);
    }
    // The header counts towards the limit too. A new file is told at which byte of the recording
    // it begins.
    if (!file || file->length() + bytes + int64_t(sizeof(WaveHeader)) > _largestFile)
        file = std::make_shared<RecordedFile>(_files, _length * _quality.sample(), _quality, _speakers);
    const int64_t start = file->length();
    // If this throws, the length and the stretches are still unchanged, so data() returns what it
    // did before.
    file->append(frames, bytes);

    const std::lock_guard lock(_mutex);
    if (file != _last.file || _last.frames * _quality.sample() >= LongestStretch) {
        // This must come before _last is replaced, because lastFragment() describes the stretch
        // that _last holds.
        for (Part &part : _parts) {
            if (_last.file)
                part.fragments.push_back(lastFragment(part));
            part.summary = {};
        }
        _last = {file, start};
    }
    std::vector<std::byte> picked;
    for (Part &part : _parts) {
        if (!part.channels.empty())
            pickChannels({static_cast<const std::byte *>(frames), size_t(bytes)}, _quality, part.channels,
                         picked);
        part.summary.append(part.quality, part.channels.empty() ? frames : picked.data(), count);
    }
    _last.frames += count;
    _length += count;
    return {};
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

int64_t QMRecordedData::length() const {
    const std::lock_guard lock(_mutex);
    return _length;
}

QMSoundData QMRecordedData::dataOf(size_t part) const {
    std::unique_lock lock(_mutex);
    auto fragments = _parts[part].fragments;
    if (_last.file)
        fragments.push_back(lastFragment(_parts[part]));
    // The quality of a part doesn't change after construction, so it can be read without the lock.
    lock.unlock();
    return QMSoundData(_parts[part].quality, fragments);
}

void QMRecordedData::setTag(const QByteArray &tag) {
    const std::lock_guard lock(_mutex);
    _tag = tag;
    // Before the first frames there are no files; append() then passes the tag on when it creates
    // them.
    if (_files)
        _files->setTag(tag);
}

std::weak_ptr<RecordingFiles> QMRecordedData::files() const {
    const std::lock_guard lock(_mutex);
    return _files;
}
