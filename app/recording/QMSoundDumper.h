#pragma once

#include "app/recording/Take.h"
#include "framework/sources/Quantisation.h"

#include <QObject>
#include <QStringList>
#include <thread>

class QMSoundFormat;
class QMSoundFormatWriter;
class QMTaskController;

/// Writes a take into a file while it is recorded, so that other programs can read it and nothing is left to
/// do at the end. The disk and the encoder may be late by any time: the take has it all.
///
/// Where a file can't get any longer, the next one goes on with the very next frame: "Concert-1.aiff".
class QMSoundDumper : public QObject {
    Q_OBJECT
public:
    struct File {
        QString path;
        std::shared_ptr<const QMSoundFormat> format;
        QVariantMap metadata = {};
        /// What lies there goes to the Trash. Else this one gets a number, as another recording may have
        /// begun to write there since the user was asked.
        bool replaces = false;
    };
    QMSoundDumper(const std::shared_ptr<const Take> &take, const File &file);
    ~QMSoundDumper() override; ///< leaves out what isn't in the file yet

    /// Those that can be written while a take grows, as lists show them.
    static std::vector<std::shared_ptr<const QMSoundFormat>> formats();
    /// Whether such files have places for all tracks of a configuration. Else they hold the first one.
    static bool holdsTracks(const QMSoundFormat &format, int configuration);

    /// All went well: the files hold the take from its beginning to its end, with all tracks. After ended().
    bool isWhole() const { return _isWhole; }
    const QStringList &paths() const { return _paths; }

Q_SIGNALS:
    /// Some time after the take; or before, with what went wrong. What was written until then stays, unless
    /// the user has cancelled the rest.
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

    // The thread's own, until it has ended.
    std::unique_ptr<QMSoundFormatWriter> _writer;
    bool _hasTracks = false;                   ///< several, side by side
    QMSoundQuality _quality;                   ///< of the frames that it gets
    std::optional<Quantisation> _quantisation; ///< for formats that want fewer bits than floats have
    std::vector<std::byte> _samples;           ///< of a block
    int64_t _blockFrames = 0;                  ///< that the writer takes at once
    int64_t _position = 0;                     ///< of the next frame
    int64_t _late = 0;                         ///< frames that were missing when the take ended
    std::shared_ptr<QMTaskController> _task;   ///< from then on
    QStringList _paths;
    bool _isThere = false; ///< the last one of them
    bool _isWhole = false;

    std::thread _thread;
};
