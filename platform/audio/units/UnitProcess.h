#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/audio/units/UnitBlocks.h"
#include "platform/base/Result.h"
#include "platform/system/Files.h"

#include <QElapsedTimer>
#include <QVariantMap>
#include <memory>
#include <optional>

namespace platform {

/// A process that runs one effect unit, so that a crash of the unit ends only this process. The process ends
/// when this object is destroyed.
class UnitProcess {
public:
    /// Starts a process without waiting until it is ready. With an empty URI, the process only lists the
    /// installed units.
    static Result<std::shared_ptr<UnitProcess>> start(const QString &uri);
    /// Makes processes that start from now on look for installed units again.
    static void forgetUnits();
    ~UnitProcess();

    /// Returns a socket to watch: it becomes readable when there is a message, or when the process has ended.
    int socket() const { return _files[Socket]; }
    /// Returns false if the process has ended or no longer reads its messages; it gets no further ones then.
    bool send(const QVariantMap &message);
    /// Returns true if the process was given up because it no longer answers.
    bool hangs() const { return _hangs; }
    /// Returns the next message, or no value if none came in that time or the process has ended.
    std::optional<QVariantMap> receive(int milliseconds) const;

    /// The delay of the sound in frames, besides the latency of the unit itself: while the unit works on some
    /// blocks, others are on their way.
    static constexpr int64_t Latency = 8 * UnitBlocks::Frames;
    /// Sends a block of sound, in one or two buffers, to the unit, and replaces it by an earlier one that is
    /// finished.
    enum class Answer { Sound, Later, HasEnded, Hangs };
    Answer process(const AudioBuffers &buffers);
    /// Set this while somebody listens: process() then leaves out blocks that aren't ready in time, and
    /// returns Later for them.
    void setLive(bool isLive) { _isLive = isLive; }

    /// Sends a block to a unit that only displays something, unless the unit is busy.
    void hear(const AudioBuffers &buffers);

private:
    enum File { Socket, Sound, ToUnit, FromUnit };

    UnitProcess() = default;
    Answer waitFor(uint32_t block);
    void wakeUnit();
    void write(const AudioBuffers &buffers);

    OpenFile _files[4];
    UnitBlocks *_blocks = nullptr; ///< memory shared with the process
    bool _isLive = false, _hangs = false;
    QElapsedTimer _late; ///< running since the first block that wasn't ready
};

} // namespace platform
