#include "plugins/opus/QMOpusWriter.h"

#include "framework/model/QMSoundQuality.h"
#include "platform/system/FileTypes.h"
#include "platform/system/UserDefaults.h"
#include "plugins/opus/OpusTags.h"
#include "plugins/opus/QMOpusFormat.h"

using platform::Result;

Result<> QMOpusWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _path = QFileInfo(path).absoluteFilePath();
    _metadata = platform::UserDefaults::standard().value("QMOpusSettings").toMap();
    _metadata.insert(metadata);
    return {};
}

Result<> QMOpusWriter::startWriteData(int64_t, const QMSoundQuality &quality, int64_t &) {
    const auto tool = findCodecTool("opusenc");
    if (!tool)
        return tool.error();
    const bool constrained = _metadata.value("QMOpusencodingtype", 1).toInt() == 0;
    QStringList arguments = {
        "--raw",      constrained ? "--cvbr" : "--vbr",
        "--raw-bits", QString::number(bitsFor(quality)),
        "--raw-rate", QString::number(int(quality.rate())),
        "--raw-chan", QString::number(quality.channels()),
        "--bitrate",  QString::number(QMOpusFormat::bitRateNearestTo(_metadata["QMBitrate"].toInt()))};
    for (const QByteArray &comment : opusComments(_metadata))
        arguments += {"--comment", QString::fromUtf8(comment)};
    return startTool(*tool, arguments + QStringList{"-", _path}, quality);
}

Result<> QMOpusWriter::endWrite() {
    platform::setFileType(_path, OpusFileType);
    return {};
}
