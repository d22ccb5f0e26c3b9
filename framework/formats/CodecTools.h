#pragma once

#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/CTempFile.h"
#include "framework/model/QMSoundData.h"
#include "platform/audio/StreamDescription.h"
#include "platform/system/ChildTool.h"

#include <QFileInfo>
#include <dlfcn.h>
#include <functional>
#include <span>

class QMProcessing;

// Functions for codecs that are separate programs, run as child tools.

/// Looks for a tool beside the codec bundle that calls this function, beside the editor and in PATH. If the
/// package that users can install has another name than the tool, give it, too.
inline platform::Result<QString> findCodecTool(const QString &name, const QString &package = {}) {
    static const char here = 0;
    Dl_info bundle{};
    dladdr(&here, &bundle);
    return platform::ChildTool::find(name, QFileInfo(QString::fromLocal8Bit(bundle.dli_fname)).path(),
                                     package.isEmpty() ? name : package);
}

/// Runs a tool, and returns its messages about a file, even if it reports errors in the file.
platform::Result<QString> textFromTool(const QString &program, const QStringList &arguments,
                                       QMProcessing &task);

/// Runs a decoder that writes interleaved frames of that quality to its standard output, for about that many
/// seconds of sound. Take is called with whole frames, in blocks of any length, and may throw a
/// QMStorageError. If words is given, it receives the messages of the tool.
platform::Result<> readFromTool(const QString &program, const QStringList &arguments,
                                const QMSoundQuality &quality, double seconds, QMProcessing &task,
                                const std::function<void(std::span<std::byte>)> &take,
                                QString *words = nullptr);
/// Does the same, and returns the frames as one sound. If words is given and the tool gives up in the middle,
/// the sound ends there, and the last of the words is the error.
platform::Result<QMSoundData> soundFromTool(const QString &program, const QStringList &arguments,
                                            const QMSoundQuality &quality, double seconds, QMProcessing &task,
                                            QString *words = nullptr);

/// Writes files by an encoder that reads raw samples from its standard input: little-endian integers,
/// unsigned if they have 8 bits.
class QMToolWriter : public QMSoundFormatWriter {
public:
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> endWriteData() override;

protected:
    /// Reorders the channels for the encoder: the list contains the index of each channel. By default, their
    /// order doesn't change.
    void setOrder(const std::vector<int> &channels) { _order = channels; }
    /// Returns the number of bits of the encoder's samples for a sound: floats are converted to integers of
    /// 24 bits.
    static int bitsFor(const QMSoundQuality &quality);
    platform::Result<> startTool(const QString &program, const QStringList &arguments,
                                 const QMSoundQuality &quality) {
        return startTool(program, arguments, quality, bitsFor(quality));
    }
    /// Does the same for an encoder that expects samples of that many bits: 32 bits are floats.
    platform::Result<> startTool(const QString &program, const QStringList &arguments,
                                 const QMSoundQuality &quality, int bits);
    int64_t framesWritten() const { return _frames; }

    /// Returns where the tool should write if the file is then made from that. A recording, which has no
    /// frames yet, grows in its own place. Others are written elsewhere, because their disk may have no room
    /// for both. Throws a QMStorageError.
    QString placeToEncode(const QString &path, int64_t frames);
    /// Makes the file from what the tool has written.
    platform::Result<>
    makeFile(const QString &path,
             const std::function<platform::Result<>(const QString &encoded, const QString &file)> &make);

    platform::Result<> writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                    QMProcessing &task) override;

private:
    QMProcessing *_task = nullptr;
    std::unique_ptr<platform::ChildTool> _encoder;
    std::unique_ptr<CTempFile> _encoded;
    platform::StreamDescription _from, _to; ///< formats of the input and of the encoder's samples
    std::vector<int> _order;
    std::vector<std::byte> _ordered, _converted;
    int64_t _frames = 0;
};
