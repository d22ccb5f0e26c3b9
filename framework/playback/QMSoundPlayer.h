#pragma once

#include "framework/playback/QMOutputPlayer.h"
#include "framework/sources/QMBypassing.h"

/// Plays a single source, such as the preview of an effect. The player keeps itself alive while it plays.
class QMSoundPlayer : public QMOutputPlayer {
public:
    explicit QMSoundPlayer(const std::shared_ptr<QMAudioSource> &source);

    bool start() override;

    bool canBypass() const override { return bypassing() != nullptr; }
    bool bypass() const override { return canBypass() && bypassing()->bypass(); }
    void setBypass(bool bypass) override;

    double timePlayed() const; ///< in seconds; also valid after the end
    double timeLeft() const;   ///< in seconds, as far as the source knows its length

private:
    std::shared_ptr<QMReel> makeReel(int number) override;
    double rate() const override { return _source->format().rate; }
    void hasStopped() override;
    QMBypassing *bypassing() const { return dynamic_cast<QMBypassing *>(_source.get()); }

    const std::shared_ptr<QMAudioSource> _source;
    int64_t _played = 0; ///< frames of the last playback
    std::shared_ptr<QMOutputPlayer> _self;
};
