#pragma once

#include "framework/formats/CodecTools.h"
#include "framework/model/CTempFile.h"
#include "plugins/ffmpeg/FileTags.h"

/// Writes files by ffmpeg. The sound of a film is combined with a copy of the film's picture.
class QMFFMpegWriter : public QMToolWriter {
    Q_DECLARE_TR_FUNCTIONS(QMFFMpegWriter)
public:
    explicit QMFFMpegWriter(const MediaKind &kind) : _kind(kind), _tags(FileTags::of(kind)) {}

    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> endWriteData() override;
    platform::Result<> endWrite() override;

protected:
    bool keepsOvershoots() const override { return _holdsFloats; }
    platform::Result<> writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                    QMProcessing &task) override;

private:
    struct Encoding;
    Encoding encodingFor(const QMSoundQuality &quality) const;
    platform::Result<QStringList> partsOf(const QString &film);
    QStringList argumentsFor(const std::vector<Media::Stream> &otherSounds) const;
    platform::Result<QStringList> inputArguments(int64_t frames);
    QStringList tagArguments() const;
    QStringList outputArguments(int64_t frames);
    bool isLosslessWma() const { return _metadata[MediaKind::LosslessWma].toBool(); }
    bool needsSilence() const { return _kind.tags == MediaKind::Tags::Asf && !isLosslessWma(); }
    platform::Result<> writeSilence();

    const MediaKind _kind;
    const std::unique_ptr<FileTags> _tags;
    QMProcessing *_task = nullptr;
    QString _path;
    QVariantMap _metadata;
    QMSoundQuality _quality;
    double _rate = 0;         ///< of the file
    QStringList _otherSounds; ///< arguments for ffmpeg about the other sounds of the film
    QStringList _languages;   ///< of all streams in the new file, in their order
    bool _holdsFloats = false;
    int64_t _runUp = 0; ///< the number of frames for the encoder before the sound
    int64_t _added = 0; ///< the number of frames that were added around the sound
    std::unique_ptr<CTempFile> _chapters;
    bool _isAdts = false; ///< ffmpeg can't write the wanted kind, which is made of the file in the end
};

/// Returns ffmpeg's arguments for writing a file of that kind, with sound at that rate.
QStringList muxerArguments(const MediaKind &kind, double rate);

/// Creates a file of chapters for ffmpeg, or returns null if there are none.
std::unique_ptr<CTempFile> chaptersFor(const QVariantMap &metadata, double rate, int64_t frames);
