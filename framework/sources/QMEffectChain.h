#pragma once

#include "framework/sources/QMEffectUnit.h"
#include "framework/sources/QMFloatTransformer.h"

#include <QStringList>
#include <atomic>
#include <mutex>
#include <vector>

/// Delivers its source through effect units, one after the other. Whoever plays, renders or saves a track has
/// one of its own, at the track's rate and with its channels, so that all sound alike.
///
/// Units that are late move nothing: each frame stays in its place, and as many come out as went in.
///
/// A unit that knows stereo alone hears a mono track on both sides, and the mean of what it answers is heard.
/// One that knows mono alone is there twice for a stereo track.
class QMEffectChain : public QMFloatTransformer {
public:
    using Units = std::vector<std::shared_ptr<QMEffectUnit>>;
    /// Units always get so many frames at a time, and what they do can't depend on who pulls.
    static constexpr int64_t BlockFrames = 512;

    /// They stay as they are: the chain runs copies, and others for each start.
    explicit QMEffectChain(const Units &units);
    ~QMEffectChain() override;

    /// The first frames of the source are only for the units to hear, as if they had run for a while. Before
    /// start().
    void setLead(int64_t frames) { _lead = frames; }

    /// Whoever listens wants to hear on when a unit ends or hangs: the sound passes it by, and the user is
    /// told. Otherwise that is an error of the chain. Before start().
    void setGoesOn(bool goesOn) { _goesOn = goesOn; }
    /// For what is changed for good: without one of its units the chain delivers nothing. Before start().
    void setNeedsAll(bool needsAll) { _needsAll = needsAll; }

    /// Takes over what has changed in the settings of its units, without a break, also while another thread
    /// pulls. No: these are other units, or in another order, or have another latency, and need another
    /// chain.
    bool follow(const Units &units);

    /// The names of those that should be heard, but aren't installed or can't work on the format. They let
    /// the sound pass. Once it has started.
    const QStringList &missing() const { return _missing; }

    void setBypass(bool bypass) override;
    void start() override;
    void stop() override;
    void jumpTo(int64_t position) override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override {
        return _error ? _error : QMFloatTransformer::error();
    }
    /// One block.
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    class Link;

    Units units() const;
    void prepare();
    bool nextBlock();
    void note(const platform::Error &fault);

    const Units _originals;
    int64_t _lead = 0;
    bool _goesOn = false, _needsAll = false;
    QStringList _missing;

    mutable std::mutex _mutex;
    Units _units;                      ///< copies that are never run; guarded by the mutex
    const std::vector<int> _revisions; ///< of the units when the chain was made
    std::atomic<bool> _changed = false;

    bool _isNew = false; ///< nothing has passed the links yet
    std::optional<platform::Error> _error;
    std::vector<Link> _links; ///< in the order in which the sound passes them; none while stopped
    platform::AudioBlock _block;
    int64_t _collected = 0;       ///< frames in the block that are still to be processed
    int64_t _ready = 0, _end = 0; ///< those in it that are to be delivered
    int64_t _late = 0;            ///< frames that are still to be dropped before the first one
    int64_t _owed = 0;            ///< frames that came in and were not delivered yet
};
