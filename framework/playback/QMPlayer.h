#pragma once

/// Whatever plays sound: a document, a preview. It posts "QMStartPlay" and "QMStopPlay" with itself as the
/// object, the second also when it comes to its end. The main thread's.
class QMPlayer {
public:
    virtual ~QMPlayer() = default;

    virtual bool start() = 0; ///< no: there is nothing to play on
    virtual void stop() = 0;
    virtual bool isPlaying() const = 0;

    /// Whether one hears the sound without the effect. Not every source can leave it out.
    virtual bool canBypass() const { return false; }
    virtual bool bypass() const { return false; }
    virtual void setBypass(bool) {}
};
