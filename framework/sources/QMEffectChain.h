#pragma once

#include "framework/sources/QMEffectUnit.h"

#include <QStringList>
#include <vector>

/// The effect units of a track, ready for one use of it: the player has a chain, and so has whoever renders
/// the track into a file or another track. Each works on copies of its own, with the same blocks and
/// channels, so that all sound alike.
///
/// A unit that knows stereo alone hears a mono track on both sides, and the mean of what it answers is heard.
class QMEffectChain {
public:
    using Units = std::vector<std::shared_ptr<QMEffectUnit>>;

    /// Begins with silence. The format is that of the buffers to come: floats, a buffer a channel.
    QMEffectChain(const Units &units, const platform::StreamDescription &format);
    ~QMEffectChain();

    /// The names of those that aren't installed here, or can't work on that format. They let the sound pass.
    QStringList missing() const;

    /// So many frames later than it went in the sound comes out, all units together. Who pulls a track drops
    /// as many at its beginning and feeds silence behind its end: nothing moves, and nothing is lost.
    int64_t latency() const;

    /// Changes frames where they lie. Called by a device's thread, too: it neither waits nor allocates.
    void process(const platform::AudioBuffers &buffers, int64_t frames);

    /// Forgets what it has heard: the next frames come from another place. Not while it processes.
    void reset();

private:
    struct Link;
    std::vector<Link> _links; ///< in the order in which the sound passes them
};
