/// The tags of plain AAC files: an ID3 tag before the sound, as in MP3 files.

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/Id3Text.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/services/QMProcessing.h"
#include "plugins/ffmpeg/FileTags.h"
#include "plugins/shared/MpegFrames.h"

#include <algorithm>

using platform::fourChars;
using platform::Result;

namespace {

constexpr quint32 OwnText = fourChars("TXXX");
const QString Gapless = "iTunSMPB", BitRate = "Velmora bit rate";

bool isCalled(const QString &name, const Cid3Tag &frame) {
    return frame.id == OwnText && Id3Text(frame).description.compare(name, Qt::CaseInsensitive) == 0;
}

QString textOf(const Cid3Header &header, const QString &name) {
    const auto frame =
        std::ranges::find_if(header.tags, [&](const Cid3Tag &each) { return isCalled(name, each); });
    return frame == header.tags.end() ? QString() : Id3Text(*frame).texts.join(' ');
}

void put(Cid3Header &header, const QString &name, const QString &value) {
    std::erase_if(header.tags, [&](const Cid3Tag &frame) { return isCalled(name, frame); });
    if (value.isEmpty())
        return;
    Id3Text text{QStringList(value)};
    text.description = name;
    header.tags.push_back({OwnText, text.dataFor(OwnText, header.version), 0, header.version});
}

/// Returns the tag at the start of a file, and moves the marker behind it.
QByteArray tagOf(CFile &file) {
    file.SetMarker(0);
    Cid3Header header;
    if (!header.ParseFromStream(file))
        return {};
    const int64_t size = file.GetMarker();
    file.SetMarker(0);
    return file.ReadBytes(size);
}

QByteArray withExtent(const QByteArray &tag, Extent extent) {
    CIOHandle old(tag), stream;
    Cid3Header header;
    header.ParseFromStream(old);
    put(header, Gapless, gaplessText(extent));
    put(header, BitRate, extent.bitRate > 0 ? QString::number(extent.bitRate) : QString());
    header.DumpToStream(stream);
    return stream.GetDatas();
}

class AdtsTags : public FileTags {
public:
    bool holdMarkers() const override { return true; }

    Extent read(const QString &path, const Media &, double rate, QVariantMap &metadata) const override {
        CFile file(CFileRec(path), CFile::ReadOnly);
        CIOHandle tag(tagOf(file));
        metadata.insert(QMid3Converter().tagsFromData(tag.GetDatas()));
        QMid3Converter::moveMarkers(metadata, rate);
        Cid3Header header;
        header.ParseFromStream(tag);
        Extent extent = extentFromGapless(textOf(header, Gapless));
        extent.least = extent.frames;
        extent.bitRate = textOf(header, BitRate).toInt();
        return extent;
    }

    Result<> add(const QString &path, const QVariantMap &metadata, const Extent &extent) const override {
        QMid3Converter converter;
        converter.setVersion(QMid3Converter::versionOf(metadata));
        converter.setNewSound(true);
        converter.setLength(double(extent.frames) / metadata[key::MarkerRate].toDouble());
        const QByteArray tag = withExtent(converter.dataFromTags(metadata), extent);
        return replaceSoundFile(path, [&](const QString &copy) {
            return copySound(path, copy, tag, [](double) { return false; });
        });
    }

    Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata, const QVariantMap &,
                  QMProcessing &task) const override {
        QVariantMap old;
        {
            CFile file(CFileRec(path), CFile::ReadOnly);
            const QByteArray tag = tagOf(file);
            if (Result<> sound = MpegFrames::checkSound(file, tag.size()); !sound)
                return sound;
            old = QMid3Converter().tagsFromData(tag);
        }
        QMid3Converter converter;
        converter.setVersion(QMid3Converter::versionOf(old));
        return copySound(path, copy, converter.dataFromTags(QMid3Converter::withUnknownTags(metadata, old)),
                         [&](double done) { return task.progressTask(done); });
    }

private:
    static Result<> copySound(const QString &path, const QString &copy, const QByteArray &tag,
                              const std::function<bool(double)> &progress) {
        CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy), CFile::ReadWrite);
        to.WriteData(tag.constData(), tag.size());
        const int64_t start = tagOf(from).size();
        const int64_t end = from.GetStreamLength() - trailingTag(from, start).size(); // has the old texts
        from.SetMarker(start);
        if (Result<> copied = copyBytes(from, end - start, to, progress); !copied)
            return copied;
        to.CloseFile();
        return resultOf(to);
    }
};

} // namespace

std::unique_ptr<FileTags> adtsTags() { return std::make_unique<AdtsTags>(); }
