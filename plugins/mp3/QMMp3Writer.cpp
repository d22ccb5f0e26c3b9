#include "plugins/mp3/QMMp3Writer.h"

#include "framework/base/CFile.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/QMSoundQuality.h"
#include "platform/base/Log.h"
#include "plugins/mp3/Mp3Settings.h"
#include "plugins/mp3/Mp3Tags.h"

#include <algorithm>
#include <cmath>

using platform::Result;

namespace {

constexpr int KeepRate = -2;

/// Returns a rate in the form that lame expects: in kHz, or in Hz above 192.
QString rateInText(double rate) {
    return rate > 192'000 ? QString::number(std::lround(rate)) : QString::number(rate / 1000, 'f', 4);
}

/// Returns arguments for the rate, because lame may change it otherwise, even if MP3 supports it.
QStringList resampling(int choice, double rate) {
    if (choice == KeepRate) {
        if (rate < Mp3Rates.front())
            return {"--resample", "8"};
        if (rate > 96000)
            return {"--resample", "48"};
        if (std::ranges::find(Mp3Rates, rate) == Mp3Rates.end())
            return {};
        choice = -1;
    }
    int wanted = Mp3Rates[size_t(std::clamp(choice, 0, int(Mp3Rates.size()) - 1))];
    if (choice < 0)
        wanted = *std::ranges::min_element(Mp3Rates, {}, [&](int known) { return std::abs(known - rate); });
    return {"--resample", QString::number(wanted / 1000.0)};
}

} // namespace

Result<> QMMp3Writer::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _path = QFileInfo(path).absoluteFilePath();
    _metadata = withMp3Settings(metadata);
    // In the end, lame reads what it has written, and would lose all of it where that isn't possible, as in
    // GNOME's network folders. They refuse it only for a file that exists, so this one is opened twice.
    CFile file(CFileRec(_path), CFile::ReadWrite);
    file.OpenFile();
    return resultOf(file);
}

Result<> QMMp3Writer::startWriteData(int64_t, const QMSoundQuality &quality, int64_t &) {
    const auto tool = findCodecTool("lame");
    if (!tool)
        return tool.error();
    _metadata[key::MarkerRate] = quality.rate();
    const QStringList all = arguments(quality);
    qCInfo(platform::logger) << "lame arguments:" << all.join(' ');
    return startTool(*tool, all, quality);
}

QStringList QMMp3Writer::arguments(const QMSoundQuality &quality) const {
    QStringList arguments = resampling(_metadata.value(key::LameRate, KeepRate).toInt(), quality.rate());
    if (const int64_t room = bytesOfNewTag(_metadata))
        arguments += {"--add-id3v2", "--pad-id3v2-size", QString::number(room)};
    arguments += {"-r",
                  "--bitwidth",
                  QString::number(bitsFor(quality)),
                  "--quiet",
                  "-s",
                  rateInText(quality.rate()),
                  "--little-endian"};
    const QVariantMap own = lameArguments();
    if (!own[key::OnlyLameArguments].toBool())
        arguments += encodingArguments(quality) + fullLevel();
    else if (quality.channels() == 1)
        arguments += {"-m", "m"};
    if (own[key::HasLameArguments].toBool())
        arguments += own[key::LameArguments].toString().split(' ', Qt::SkipEmptyParts);
    return arguments + QStringList{"-", _path};
}

QStringList QMMp3Writer::encodingArguments(const QMSoundQuality &quality) const {
    const bool jointStereo = _metadata.value(key::JointStereo, true).toBool();
    const QString bitRate = QString::number(_metadata.value(key::BitRate, 128).toInt());
    const QStringList arguments = {"-m",
                                   quality.channels() == 1 ? "m"
                                   : jointStereo           ? "j"
                                                           : "s",
                                   "-q", QString::number(_metadata.value(key::LameQuality, 2).toInt())};
    switch (_metadata[key::LameType].toInt()) {
    case Constant:
        return arguments + QStringList{"--cbr", "-b", bitRate};
    case Average:
        return arguments + QStringList{"--abr", bitRate};
    case Variable:
        return arguments +
               QStringList{"-v", "-V", QString::number(_metadata.value(key::VbrQuality, 4).toInt())};
    }
    return arguments;
}

/// By default, lame reduces the volume at low bit rates. This prevents it, unless the user's own arguments
/// may choose another rate.
QStringList QMMp3Writer::fullLevel() const {
    if (_metadata[key::LameType].toInt() == Variable || lameArguments()[key::HasLameArguments].toBool())
        return {};
    const int bitRate = _metadata.value(key::BitRate, 128).toInt();
    const double level = bitRate < 176 ? 0.95 : bitRate < 208 ? 0.97 : bitRate < 240 ? 0.98 : 1;
    return {"--scale", QString::number(1 / level, 'f', 6)};
}

Result<> QMMp3Writer::endWriteData() {
    if (Result<> finished = QMToolWriter::endWriteData(); !finished)
        return finished;
    return putTags(_path, _metadata, double(framesWritten()) / _metadata[key::MarkerRate].toDouble());
}

Result<> QMMp3Writer::endWrite() {
    platform::setFileType(_path, Mp3FileType);
    return {};
}
