#pragma once

/// Whatever plays sound: a document, a preview. The main thread's.
class QMPlayer {
public:
    // Notices that it posts:
    static constexpr const char *Started = "QMStartPlay";
    static constexpr const char *Stopped = "QMStopPlay"; ///< also when it comes to its end

    virtual ~QMPlayer() = default;

    virtual bool start() = 0; ///< no: there is nothing to play on
    virtual void stop() = 0;
    virtual bool isPlaying() const = 0;

    /// Whether one hears the sound without the effect. Not every source can leave it out.
    virtual bool canBypass() const { return false; }
    virtual bool bypass() const { return false; }
    virtual void setBypass(bool) {}
};
