#pragma once

#include "app/recording/Take.h"
#include "framework/sources/Quantisation.h"

#include <QObject>
#include <QStringList>
#include <thread>

class QMSoundFormat;
class QMSoundFormatWriter;
class QMTaskController;

/// Writes a take into a file while it is being recorded, so that other programs can read it and the file is
/// complete soon after the end. Delays of the disk or the encoder do no harm, because the take has
/// everything.
///
/// When a file has reached its greatest length, a new one continues with the next frame: "Concert-1.aiff".
class QMSoundDumper : public QObject {
    Q_OBJECT
public:
    struct File {
        QString path;
        std::shared_ptr<const QMSoundFormat> format;
        QVariantMap metadata = {};
        /// Whether an existing file is moved to the Trash. Otherwise the new one gets a number, because
        /// another recording may have begun to write there since the user was asked.
        bool replaces = false;
    };
    QMSoundDumper(const std::shared_ptr<const Take> &take, const File &file);
    ~QMSoundDumper() override; ///< stops writing, even if frames are still missing in the file

    /// Returns the formats that can be written during a recording, in the order in which lists show them.
    static std::vector<std::shared_ptr<const QMSoundFormat>> formats();
    /// Returns whether the format can hold all tracks of a configuration. Otherwise its files have only the
    /// first track.
    static bool holdsTracks(const QMSoundFormat &format, int configuration);

    /// Returns whether the files hold the whole take with all its tracks. Valid after ended().
    bool isWhole() const { return _isWhole; }
    const QStringList &paths() const { return _paths; }

Q_SIGNALS:
    /// Emitted some time after the end of the take, or earlier with an error. The part that has been written
    /// stays, unless the user has cancelled the rest.
    void ended(const std::optional<platform::Error> &error);

private:
    void run();
    platform::Result<> write();
    QMSoundData sound() const;
    platform::Result<> writeUpTo(const QMSoundData &data);
    platform::Result<> writeBlock(int64_t frames);
    QString nextPath() const;
    platform::Result<> beginFile(const QString &path);
    platform::Result<> endFile();
    platform::Result<> flush();
    void waitForMore() const;
    platform::Result<> checkPlace();
    bool isCancelled();

    const std::shared_ptr<const Take> _take;
    const File _file;
    std::atomic<bool> _isGivenUp = false;

    // Used only by the thread, until it has ended:
    std::unique_ptr<QMSoundFormatWriter> _writer;
    bool _hasTracks = false;                   ///< several tracks, as channels side by side
    QMSoundQuality _quality;                   ///< of the frames that the writer gets
    std::optional<Quantisation> _quantisation; ///< for formats with fewer bits than floats have
    std::vector<std::byte> _samples;           ///< the samples of a block
    int64_t _blockFrames = 0;                  ///< the number of frames that the writer takes at once
    int64_t _position = 0;                     ///< the next frame to be written
    int64_t _late = 0;                         ///< the number of frames that were missing when the take ended
    std::shared_ptr<QMTaskController> _task;   ///< shows the progress after the end of the take
    QStringList _paths;
    bool _isThere = false; ///< whether the last of these files exists
    bool _isWhole = false;

    std::thread _thread;
};
