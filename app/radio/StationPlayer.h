#pragma once

#include "app/radio/StationDirectory.h"
#include "platform/events/Notifications.h"

#include <QObject>
#include <memory>

class QMInternetStreamSource;
class QPushButton;

/// Lets the user listen to one station at a time.
class StationPlayer : public QObject {
    Q_OBJECT
public:
    /// A button that plays and stops. It says "Stop" while a station plays.
    StationPlayer(QPushButton *button, const QString &title);
    ~StationPlayer() override;

    void play(const Station &station);
    void stop();
    bool isPlaying() const { return _source != nullptr; }

    QString state() const; ///< for the user: what is played, or what it waits for
    /// What the station says about itself once it sounds: "format", "bitrate", "stream" and "genre".
    Station found() const;

Q_SIGNALS:
    void playRequested(); ///< the button was clicked while nothing plays
    void changed();

private:
    void follow(const platform::Notice &notice);
    void takeTitle(const platform::Notice &notice);
    void tell();

    QPushButton *const _button;
    const QString _title; ///< of the button, while nothing plays
    std::shared_ptr<QMInternetStreamSource> _source;
    QString _heard; ///< the title
};
