#include "plugins/ffmpeg/FilmStill.h"

#include "framework/formats/CodecTools.h"
#include "framework/services/QMProcessing.h"
#include "plugins/ffmpeg/Media.h"

static const QString Origin = "Origin", Film = "Film";

QImage filmStill(const QString &path, double seconds, QMProcessing &task) {
    const auto program = findCodecTool("ffmpeg");
    if (!program)
        return {};
    const QStringList arguments =
        QStringList{"-nostdin", "-v", "quiet", "-ss", QString::number(seconds / 3)} + openingOnly(path) +
        QStringList{"-map", "0:V:0", "-frames:v", "1", "-c:v", "mjpeg", "-q:v", "3", "-f", "image2pipe", "-"};
    const auto tool = platform::ChildTool::start(*program, arguments, platform::ChildTool::Output::Bytes,
                                                 [&] { return task.cancelled(); });
    constexpr int64_t MostBytes = 1 << 26;
    QByteArray file(MostBytes, Qt::Uninitialized);
    const auto bytes = tool ? (*tool)->read(file.data(), MostBytes) : tool.error();
    if (!bytes)
        return {};
    QImage still = QImage::fromData(file.left(*bytes));
    if (!still.isNull())
        still.setText(Origin, Film);
    return still;
}

bool isFilmStill(const QImage &artwork) { return artwork.text(Origin) == Film; }
