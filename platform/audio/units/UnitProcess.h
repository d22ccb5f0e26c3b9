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

/// A process of its own, in which an effect unit runs. Whatever happens to the unit, only this process ends.
/// It ends with this object.
class UnitProcess {
public:
    /// Doesn't wait until it runs. Without a URI: one that only looks which units there are.
    static Result<std::shared_ptr<UnitProcess>> start(const QString &uri);
    /// Those from now on know which units there are now.
    static void forgetUnits();
    ~UnitProcess();

    /// For who wants to hear of messages: readable when there is one, or when the process has ended.
    int socket() const { return _files[Socket]; }
    bool send(const QVariantMap &message) const;
    /// The next message. None came in that time, or the process has ended.
    std::optional<QVariantMap> receive(int milliseconds) const;

    /// So many frames later than it went in the sound comes out, besides what the unit needs itself: while
    /// the unit works on some blocks, others are on their way.
    static constexpr int64_t Latency = 8 * UnitBlocks::Frames;
    /// Takes a block of sound, in one or two buffers, and puts an earlier one into its place.
    enum class Answer { Sound, Later, HasEnded, Hangs };
    Answer process(const AudioBuffers &buffers);
    /// Somebody listens, and can't wait: blocks that aren't ready are left out. The answer for them is Later.
    void setLive(bool isLive) { _isLive = isLive; }

    /// Lets the unit hear a block, if it isn't busy. For one that only shows something.
    void hear(const AudioBuffers &buffers);

private:
    enum File { Socket, Sound, ToUnit, FromUnit };

    UnitProcess() = default;
    Answer waitFor(uint32_t block);
    void wakeUnit();
    void write(const AudioBuffers &buffers);

    OpenFile _files[4];
    UnitBlocks *_blocks = nullptr; ///< shared with the process
    bool _isLive = false;
    QElapsedTimer _late; ///< since a block wasn't ready
};

} // namespace platform
