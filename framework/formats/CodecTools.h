#pragma once

#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSoundData.h"
#include "platform/audio/StreamDescription.h"
#include "platform/system/ChildTool.h"

#include <QFileInfo>
#include <dlfcn.h>
#include <functional>
#include <span>

class QMProcessing;

// Codecs that are programs of their own, and run as child tools.

/// Looks for a tool in the codec bundle that calls this, beside the editor and on the PATH.
inline platform::Result<QString> findCodecTool(const QString &name) {
    static const char here = 0;
    Dl_info bundle{};
    dladdr(&here, &bundle);
    return platform::ChildTool::find(name, QFileInfo(QString::fromLocal8Bit(bundle.dli_fname)).path());
}

/// What a tool tells about a file, even if it finds faults in it.
platform::Result<QString> textFromTool(const QString &program, const QStringList &arguments,
                                       QMProcessing &task);

/// Hands on what a decoder writes to its standard output: interleaved frames of that quality, about so many
/// seconds. A function takes them, whole frames in blocks of any length, and may throw a QMStorageError. Who
/// wants to know what the tool told meanwhile gives a place for its words.
platform::Result<> readFromTool(const QString &program, const QStringList &arguments,
                                const QMSoundQuality &quality, double seconds, QMProcessing &task,
                                const std::function<void(std::span<std::byte>)> &take,
                                QString *words = nullptr);
/// The same as one sound.
platform::Result<QMSoundData> soundFromTool(const QString &program, const QStringList &arguments,
                                            const QMSoundQuality &quality, double seconds, QMProcessing &task,
                                            QString *words = nullptr);

/// Writes files with an encoder that reads raw samples from its standard input: little-endian integers, which
/// have a sign unless they have 8 bits.
class QMToolWriter : public QMSoundFormatWriter {
public:
    platform::Result<> writeBlock(const void *samples, int64_t bytes) final;
    platform::Result<> endWriteData() override;

protected:
    /// How many bits the samples have that the encoder gets: floats become integers of 24.
    static int bitsFor(const QMSoundQuality &quality);
    platform::Result<> startTool(const QString &program, const QStringList &arguments,
                                 const QMSoundQuality &quality) {
        return startTool(program, arguments, quality, bitsFor(quality));
    }
    /// The same for an encoder that gets samples of so many bits: 32 are floats.
    platform::Result<> startTool(const QString &program, const QStringList &arguments,
                                 const QMSoundQuality &quality, int bits);
    int64_t framesWritten() const { return _frames; }

    platform::Result<> writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                    QMProcessing &task) override;

private:
    QMProcessing *_task = nullptr;
    std::unique_ptr<platform::ChildTool> _encoder;
    platform::StreamDescription _from, _to; ///< the samples that come, and those that the encoder gets
    std::vector<std::byte> _converted;
    int64_t _frames = 0;
};
