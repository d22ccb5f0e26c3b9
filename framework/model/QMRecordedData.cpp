#include "framework/model/QMRecordedData.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/RecordedFile.h"
#include "platform/base/Errors.h"

#include <QDateTime>
#include <QRandomGenerator>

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

} // namespace

std::shared_ptr<const QMDataFragment> QMRecordedData::Stretch::fragment() const {
    return std::make_shared<const RecordedFragment>(summary, frames, file, start);
}

/// Says when it began, and differs from that of any other.
static QString newName() {
    return QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss-") +
           QString::number(QRandomGenerator::global()->generate64(), 36);
}

QMRecordedData::QMRecordedData(const QMSoundQuality &quality, int64_t largestFile) :
    _quality(quality), _largestFile(largestFile) {}

QMRecordedData::~QMRecordedData() = default;

platform::Result<> QMRecordedData::append(const void *frames, int64_t count) try {
    const int64_t bytes = count * _quality.sample();
    std::shared_ptr<RecordedFile> file = _last.file;
    if (!file)
        _name = newName();
    if (!file || file->length() + bytes + int64_t(sizeof(WaveHeader)) > _largestFile)
        file = std::make_shared<RecordedFile>(_name, _length * _quality.sample(), _quality);
    const int64_t start = file->length();
    file->append(frames, bytes);

    const std::lock_guard lock(_mutex);
    if (file != _last.file || _last.frames * _quality.sample() >= LongestStretch) {
        if (_last.file)
            _fragments.push_back(_last.fragment());
        _last = {file, start};
    }
    _last.summary.append(_quality, frames, count);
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

QMSoundData QMRecordedData::data() const {
    std::unique_lock lock(_mutex);
    auto fragments = _fragments;
    if (_last.file)
        fragments.push_back(_last.fragment());
    lock.unlock();
    return QMSoundData(_quality, fragments);
}
