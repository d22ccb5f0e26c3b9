#pragma once

/// Plays sound, such as a document or a preview. Main thread only.
class QMPlayer {
public:
    // Notices that this class posts:
    static constexpr const char *Started = "QMStartPlay";
    static constexpr const char *Stopped = "QMStopPlay"; ///< also posted at the end of the sound

    virtual ~QMPlayer() = default;

    virtual bool start() = 0; ///< returns false if there is no device to play on
    virtual void stop() = 0;
    virtual bool isPlaying() const = 0;

    /// Return whether the source can be heard without its effect, and whether it is now.
    virtual bool canBypass() const { return false; }
    virtual bool bypass() const { return false; }
    virtual void setBypass(bool) {}
};
