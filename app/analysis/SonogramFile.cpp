#include "app/analysis/SonogramFile.h"

#include "app/analysis/SampleReader.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "platform/base/KeyedArchive.h"
#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QFile>
#include <QtEndian>
#include <cmath>
#include <cstring>

using platform::Error;
using platform::Result;

static constexpr int64_t Part = 1 << 20; ///< in frames

static QString text(const char *english) { return QCoreApplication::translate("SonogramFile", english); }

// As there may be gigabytes of samples, the archive is made with a mark in their place. The samples replace
// that while the file is written.

namespace {

template <class Number> QByteArray bigEndian(Number number) {
    QByteArray bytes(sizeof number, Qt::Uninitialized);
    qToBigEndian(number, bytes.data());
    return bytes;
}

quint64 numberAt(const QByteArray &bytes, qsizetype place, int size) {
    quint64 number = 0;
    for (int i = 0; i < size; ++i)
        number = number << 8 | quint8(bytes[place + i]);
    return number;
}

/// A binary property list, in which a data object of 16 bytes can be replaced by a longer one.
struct OpenedArchive {
    QByteArray before; ///< the archive up to the samples
    QByteArray behind;

    OpenedArchive(const QByteArray &archive, const QByteArray &mark, quint64 length) {
        // The header is 0x4f and the length as a one-byte number.
        constexpr int TrailerSize = 32, HeaderSize = 3;
        const qsizetype trailer = archive.size() - TrailerSize, object = archive.indexOf(mark) - HeaderSize;
        const int placeSize = quint8(archive[trailer + 6]);
        const auto count = numberAt(archive, trailer + 8, 8), table = numberAt(archive, trailer + 24, 8);
        before = archive.left(object) + "\x4f\x13" + bigEndian(length);
        const quint64 growth = quint64(before.size()) + length - quint64(object + HeaderSize + mark.size());

        behind = archive.mid(object + HeaderSize + mark.size(),
                             qsizetype(table) - object - HeaderSize - mark.size());
        for (quint64 i = 0; i < count; ++i) {
            const quint64 place = numberAt(archive, qsizetype(table + i * quint64(placeSize)), placeSize);
            behind += bigEndian(place > quint64(object) ? place + growth : place);
        }
        QByteArray end = archive.mid(trailer);
        end[6] = 8;
        behind += end.left(24) + bigEndian(table + growth);
    }
};

} // namespace

static Result<> writeSamples(QFile &file, const QMSoundData &data, QMProcessing &task) {
    SampleReader reader(data);
    const int64_t length = data.length();
    for (int64_t start = 0; start < length; start += Part) {
        if (task.progressTask(double(start) / double(length)))
            return Error::cancelled();
        const int64_t bytes = std::min(Part, length - start) * int64_t(sizeof(float));
        const float *samples = reader.mixed(start, bytes / int64_t(sizeof(float)), Part);
        if (file.write(reinterpret_cast<const char *>(samples), bytes) != bytes)
            return platform::errorWithText(file.errorString());
    }
    return {};
}

Result<> writeSonogram(const SonogramFile &sonogram, const QString &path, QMProcessing &task) {
    const QByteArray mark = "samples go here!";
    QVariantMap content = sonogram.shown;
    content["soundData"] = mark;
    content["soundFormat"] = QMSoundQuality(sonogram.data.quality().rate(), 4, 1).dictionary();
    const auto archive = platform::writeArchive(content);
    if (!archive)
        return archive.error();
    const OpenedArchive opened(*archive, mark, quint64(sonogram.data.length()) * sizeof(float));

    auto replacement = platform::FileReplacement::begin(path);
    if (!replacement)
        return replacement.error();
    QFile file(replacement->path());
    if (!file.open(QFile::WriteOnly) || file.write(opened.before) != opened.before.size())
        return platform::errorWithText(file.errorString());
    try {
        if (const auto written = writeSamples(file, sonogram.data, task); !written)
            return written.error();
    } catch (const QMStorageError &error) {
        return platform::errorWithText(error.what());
    }
    if (file.write(opened.behind) != opened.behind.size() || !file.flush())
        return platform::errorWithText(file.errorString());
    file.close();
    return replacement->commit();
}

static Result<QMSoundData> storedSound(const QMSoundQuality &quality, const QByteArray &samples,
                                       QMProcessing &task) {
    QMSoundStorer storer(quality);
    const int64_t size = quality.sample(), length = samples.size() / size;
    for (int64_t start = 0; start < length;) {
        if (task.progressTask(double(start) / double(length)))
            return Error::cancelled();
        const platform::AudioBuffers &buffers = storer.buffers();
        const int64_t frames = std::min(storer.capacity(), length - start);
        std::memcpy(buffers[0].data, samples.data() + start * size, size_t(frames * size));
        storer.add(frames);
        start += frames;
    }
    return storer.finish();
}

/// Returns whether the format is one channel of floats. Other files aren't adjusted, but refused.
static bool isOneChannelOfFloats(const QVariantMap &format) {
    return format["channels"].toInt() == 1 && format["bits"].toInt() == 32 &&
           QMSoundQuality::isRate(format["rate"].toDouble());
}

Result<SonogramFile> readSonogram(const QString &path, QMProcessing &task) {
    const Error damaged = platform::errorWithText(text("It is damaged, or no sonogram."));
    constexpr int64_t MostBytes = SonogramFile::TooLong * int64_t(sizeof(float)) + (1 << 20);
    auto bytes = platform::readFile(path, MostBytes);
    if (!bytes)
        return bytes.error();
    const auto root = platform::readArchive(std::exchange(*bytes, {}));
    QVariantMap content = root ? root->toMap() : QVariantMap();
    const QVariantMap format = content.take("soundFormat").toMap();
    const QByteArray samples = content.take("soundData").toByteArray();
    if (!isOneChannelOfFloats(format) || samples.size() < qsizetype(sizeof(float)))
        return damaged;
    try {
        const auto data = storedSound({format["rate"].toDouble(), 4, 1}, samples, task);
        if (!data)
            return data.error();
        return SonogramFile{*data, content};
    } catch (const QMStorageError &error) {
        return platform::errorWithText(error.what());
    }
}
