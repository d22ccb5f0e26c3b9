#include "plugins/opus/QMOpusWriter.h"

#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundQuality.h"
#include "platform/base/Errors.h"
#include "platform/system/UserDefaults.h"
#include "plugins/opus/QMOpusFormat.h"
#include "plugins/shared/ChannelOrder.h"

using platform::Result;

bool QMOpusWriter::setSpeakers(uint32_t mask, int channels) {
    if (!_format.hasPlaces(mask, channels))
        return false;
    const std::vector<int> places = channelsInOgg(channels);
    std::vector<int> order(places.size());
    for (size_t i = 0; i < order.size(); i++)
        order[size_t(places[i])] = int(i);
    setOrder(order);
    return true;
}

Result<> QMOpusWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _path = QFileInfo(path).absoluteFilePath();
    _metadata = platform::UserDefaults::standard().value("QMOpusSettings").toMap();
    _metadata.insert(metadata);
    return {};
}

/// The user's choice applies to mono and stereo. Surround files keep their bit rate.
int QMOpusWriter::bitRateFor(int channels) const {
    const int wanted = _metadata[key::BitRate].toInt(), nearest = QMOpusFormat::bitRateNearestTo(wanted);
    return channels > 2 ? std::clamp(wanted, nearest, 256 * channels) : nearest;
}

Result<> QMOpusWriter::startWriteData(int64_t frames, const QMSoundQuality &quality, int64_t &) try {
    const auto tool = findCodecTool("opusenc", "opus-tools");
    if (!tool)
        return tool.error();
    _rate = quality.rate();
    const bool constrained = _metadata.value("QMOpusencodingtype", 1).toInt() == 0;
    return startTool(*tool,
                     {"--raw", constrained ? "--cvbr" : "--vbr", "--raw-bits",
                      QString::number(bitsFor(quality)), "--raw-rate", QString::number(int(quality.rate())),
                      "--raw-chan", QString::number(quality.channels()), "--bitrate",
                      QString::number(bitRateFor(quality.channels())), "-", placeToEncode(_path, frames)},
                     quality);
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

Result<> QMOpusWriter::endWrite() {
    const auto add = [&](const OggSound &encoded) {
        VorbisComments comments = vorbisComments(_metadata, _rate, CommentName::Description);
        comments.insert(comments.begin(), encoded.comments.begin(), encoded.comments.end());
        return comments;
    };
    return makeFile(_path, [&](const QString &encoded, const QString &file) {
        return copyWithComments(encoded, file, QMOpusFormat::FileType, add, [](double) { return false; });
    });
}
