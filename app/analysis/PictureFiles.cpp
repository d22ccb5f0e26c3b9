/*
 * Writes a sonogram's paper to a file in the format that the suffix names. A PDF is painted
 * straight into its writer; the other formats start from one image, which giflib encodes for GIF
 * and Qt for the rest. The paper is painted on the main thread, while the image is encoded on the
 * caller's. The encoders report failure as empty bytes, which writePicture() turns into an error
 * before it touches the file.
 */
#include "app/analysis/PictureFiles.h"

#include "app/analysis/SonogramPaper.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/Errors.h"
#include "platform/desktop/Appearance.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QFileInfo>
#include <QImageWriter>
#include <QPainter>
#include <QPdfWriter>
#include <gif_lib.h>

using platform::Result;

static constexpr double PixelsPerPoint = 2; ///< 144 dots an inch
static constexpr int Best = 95;             ///< the quality of a JPEG; lower ones blur the lines

static QString text(const char *english) { return QCoreApplication::translate("PictureFiles", english); }

// The suffixes do more than name files: writePicture() accepts only these, and passes those of
// Qt's formats to the encoder as the format.
QList<FileKind> pictureKinds() {
    return {{text("PDF Document"), "pdf"},
            {text("TIFF Picture"), "tiff"},
            {text("GIF Picture"), "gif"},
            {text("JPEG Picture"), "jpg"},
            {text("BMP Picture"), "bmp"}};
}

QByteArray pdfOf(const SonogramPaper &paper) {
    constexpr int Resolution = 288, PointsPerInch = 72;
    QBuffer bytes;
    // The inner block ends the painter first and then the writer, which completes the PDF. Only
    // after that may the bytes be read.
    bytes.open(QBuffer::WriteOnly);
    {
        QPdfWriter writer(&bytes);
        writer.setResolution(Resolution);
        writer.setPageMargins({});
        writer.setPageSize(QPageSize(QSizeF(paper.size()), QPageSize::Point));
        QPainter painter(&writer);
        painter.setRenderHint(QPainter::LosslessImageRendering);
        // 288 / 72 = 4 dots a point, so the paper can paint in points at the finer resolution.
        const double scale = double(Resolution) / PointsPerInch;
        painter.scale(scale, scale);
        paper.paint(painter, scale);
    }
    return bytes.data();
}

QImage imageOf(const SonogramPaper &paper) {
    QImage image(paper.size() * PixelsPerPoint, QImage::Format_RGB32);
    // The image has twice as many pixels each way, and this ratio lets the painter go on counting
    // in points: a paper of 600 x 400 fills 1200 x 800 pixels.
    image.setDevicePixelRatio(PixelsPerPoint);
    image.fill(Qt::white);
    QPainter painter(&image);
    paper.paint(painter, PixelsPerPoint);
    painter.end();
    // Gives the picture its true size in print: 144 dots an inch are 144 / 0.0254 = 5669.3, stored
    // as 5669 dots a metre.
    const int dotsPerMeter = int(72 * PixelsPerPoint / 0.0254 + 0.5);
    image.setDotsPerMeterX(dotsPerMeter);
    image.setDotsPerMeterY(dotsPerMeter);
    return image;
}

/// Returns the colours of a GIF. Most are from the palette; the others are for text and the waveform.
static QList<QRgb> gifColors(const std::vector<QRgb> &palette, const QColor &wave) {
    // The three parts must add up to 256, because giflib makes colour maps only for powers of two.
    // The palette gets 232 entries, spread evenly so that its first and last colours are both
    // included.
    constexpr int Greys = 16, Shades = 8, Colors = 256 - Greys - Shades;
    QList<QRgb> colors;
    for (int i = 0; i < Colors; ++i)
        colors += palette[size_t(i) * (palette.size() - 1) / (Colors - 1)];
    for (int i = 0; i < Greys; ++i)
        colors += qRgb(i * 17, i * 17, i * 17);
    // Blends from white to the full wave colour. A part of 55 becomes 255 - 200 / 8 = 230 at the
    // first step and 55 at the eighth. Step 0 would be white, which the greys already have.
    for (int i = 1; i <= Shades; ++i) {
        const auto shade = [i](int part) { return 255 - (255 - part) * i / Shades; };
        colors += qRgb(shade(wave.red()), shade(wave.green()), shade(wave.blue()));
    }
    return colors;
}

// Called by giflib for each piece of output. UserData is the array that gifOf() passed to
// EGifOpen(), and returning a smaller count would mean a failed write.
static int append(GifFileType *gif, const GifByteType *bytes, int count) {
    static_cast<QByteArray *>(gif->UserData)->append(reinterpret_cast<const char *>(bytes), count);
    return count;
}

static QByteArray gifOf(const QImage &picture, const QList<QRgb> &colors) {
    // Gives each pixel one byte, its index in `colors`, so the colour map below must keep the same
    // order.
    const QImage image = picture.convertToFormat(QImage::Format_Indexed8, colors);
    std::vector<GifColorType> table;
    for (const QRgb color : colors)
        table.push_back({GifByteType(qRed(color)), GifByteType(qGreen(color)), GifByteType(qBlue(color))});

    QByteArray bytes;
    GifFileType *gif = EGifOpen(&bytes, append, nullptr);
    ColorMapObject *map = GifMakeMapObject(int(table.size()), table.data());
    const int width = image.width(), height = image.height();
    bool done = gif && map && EGifPutScreenDesc(gif, width, height, 8, 0, map) == GIF_OK &&
                EGifPutImageDesc(gif, 0, 0, width, height, false, nullptr) == GIF_OK;
    // Goes line by line, because QImage may pad the end of each line.
    for (int y = 0; done && y < height; ++y)
        done = EGifPutLine(gif, const_cast<uchar *>(image.constScanLine(y)), width) == GIF_OK;
    GifFreeMapObject(map);
    // Closing also frees `gif`, so it must happen even after a failure. That is why `done` is
    // tested last.
    done = gif && EGifCloseFile(gif, nullptr) == GIF_OK && done;
    return done ? bytes : QByteArray();
}

static QByteArray encoded(const QImage &image, const QByteArray &format) {
    QBuffer bytes;
    bytes.open(QBuffer::WriteOnly);
    QImageWriter writer(&bytes, format);
    if (format == "jpg")
        writer.setQuality(Best);
    if (format == "tiff")
        writer.setCompression(1);
    return writer.write(image) ? bytes.data() : QByteArray();
}

Result<> writePicture(const SonogramPaper &paper, const QString &path) {
    const QString suffix = QFileInfo(path).suffix().toLower();
    const bool isKnown =
        std::ranges::any_of(pictureKinds(), [&](const FileKind &kind) { return kind.suffix == suffix; });
    if (!isKnown)
        return platform::errorWithText(text("A sonogram can't be written as “%1”.").arg(suffix));
    QByteArray bytes;
    if (suffix == "pdf") {
        bytes = platform::inMain([&] { return pdfOf(paper); });
    } else {
        const QImage image = platform::inMain([&] { return imageOf(paper); });
        const QColor wave = platform::inMain([] {
            // Must exist while the colour is looked up, so that the lookup happens within its
            // scope.
            const platform::OnPaper onPaper;
            return QMVelmoraController::colorForKey("QMWaveformColor");
        });
        bytes = suffix == "gif" ? gifOf(image, gifColors(paper.look().colors, wave))
                                : encoded(image, suffix.toLatin1());
    }
    if (bytes.isEmpty())
        return platform::errorWithText(text("The picture could not be made."));
    return platform::writeFile(path, bytes);
}
