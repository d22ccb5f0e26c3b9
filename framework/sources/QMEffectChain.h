#pragma once

#include "framework/sources/QMEffectUnit.h"
#include "framework/sources/QMFloatTransformer.h"

#include <QStringList>
#include <atomic>
#include <mutex>
#include <vector>

/// Passes its source through effect units, one after the other. Each player, renderer and writer of a track
/// has a chain of its own, at the track's rate and with its channels, so that they all sound alike.
///
/// The latency of units is compensated: each frame keeps its position, and the number of frames stays the
/// same.
///
/// For a mono track, a unit that only supports stereo gets the same sound on both sides, and the mean of its
/// output is used. For a stereo track, a unit that only supports mono runs twice.
class QMEffectChain : public QMFloatTransformer {
public:
    using Units = std::vector<std::shared_ptr<QMEffectUnit>>;
    /// The fixed number of frames that units get at a time, so that their output doesn't depend on how frames
    /// are pulled.
    static constexpr int64_t BlockFrames = 512;

    /// The units themselves aren't changed: the chain runs copies, and makes new ones at each start.
    explicit QMEffectChain(const Units &units);
    ~QMEffectChain() override;

    /// Sets how many frames at the beginning of the source are only passed to the units and not delivered, as
    /// if the units had run for a while. Call this before start().
    void setLead(int64_t frames) { _lead = frames; }

    /// If true, the sound continues without a unit that ends or hangs, and the user is told: for listening.
    /// If false, this is an error of the chain. Call this before start().
    void setLive(bool isLive) { _isLive = isLive; }
    /// If true, the chain delivers nothing when one of its units is missing: for permanent changes. Call this
    /// before start().
    void setNeedsAll(bool needsAll) { _needsAll = needsAll; }

    /// Applies changed settings of the units without a break, while another thread may pull. Returns false if
    /// the units, their order or their latency have changed: this needs a new chain.
    bool follow(const Units &units);

    /// Returns the names of active units that aren't installed or don't support the format. They pass the
    /// sound on unchanged. Valid after start().
    const QStringList &missing() const { return _missing; }

    void setBypass(bool bypass) override;
    void start() override;
    void stop() override;
    void jumpTo(int64_t position) override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override {
        return _error ? _error : QMFloatTransformer::error();
    }
    /// Processes one block.
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    class Link;

    Units units() const;
    void prepare();
    bool nextBlock();
    void note(const platform::Error &fault);

    const Units _originals;
    int64_t _lead = 0;
    bool _isLive = false, _needsAll = false;
    QStringList _missing;

    mutable std::mutex _mutex;
    Units _units;                      ///< copies that are never run; guarded by _mutex
    const std::vector<int> _revisions; ///< of the units when the chain was created
    std::atomic<bool> _changed = false;

    bool _isNew = false; ///< no sound has passed the links yet
    std::optional<platform::Error> _error;
    std::vector<Link> _links; ///< in the order of processing; empty while stopped
    platform::AudioBlock _block;
    int64_t _collected = 0;       ///< frames in the block that haven't been processed yet
    int64_t _ready = 0, _end = 0; ///< the range of frames in the block that haven't been delivered yet
    int64_t _late = 0;            ///< frames still to be dropped at the beginning, because of the latency
    int64_t _owed = 0;            ///< frames received but not yet delivered
};
