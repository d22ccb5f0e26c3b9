#pragma once

#include "app/radio/StationDirectory.h"
#include "platform/events/Notifications.h"

#include <QObject>
#include <memory>

class QMInternetStreamSource;
class QPushButton;

/// Plays stations, one at a time.
class StationPlayer : public QObject {
    Q_OBJECT
public:
    /// Uses a button that starts and stops playback. While a station is playing, its text is "Stop".
    StationPlayer(QPushButton *button, const QString &title);
    ~StationPlayer() override;

    void play(const Station &station);
    void stop();
    bool isPlaying() const { return _source != nullptr; }

    QString state() const; ///< a text for the user: the title, or what the player is waiting for
    /// Returns the station's own description, which is known once it plays: "format", "bitrate", "stream" and
    /// "genre".
    Station found() const;

Q_SIGNALS:
    void playRequested(); ///< the user has clicked on the button while nothing is playing
    void changed();

private:
    void follow(const platform::Notice &notice);
    void takeTitle(const platform::Notice &notice);
    void tell();

    QPushButton *const _button;
    const QString _title; ///< the text of the button while nothing is playing
    std::shared_ptr<QMInternetStreamSource> _source;
    QString _heard; ///< the title of the current sound
};
