#include "app/radio/StationPlayer.h"

#include "app/radio/QMInternetStreamSource.h"
#include "app/radio/QMInternetStreamer.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Appearance.h"

#include <QPushButton>

using platform::Notifications;

StationPlayer::StationPlayer(QPushButton *button, const QString &title) :
    QObject(button), _button(button), _title(title) {
    connect(button, &QPushButton::clicked, this, [this] { isPlaying() ? stop() : playRequested(); });
    tell();
}

StationPlayer::~StationPlayer() {
    if (_source)
        (void)_source->setRunningState(false);
}

void StationPlayer::play(const Station &station) {
    stop();
    _source = std::make_shared<QMInternetStreamSource>();
    _source->setDevice({station, nullptr});
    Notifications::observe(this, QMRecorderSource::Changed, _source, &StationPlayer::follow);
    Notifications::observe(this, QMRecorderSource::TitleChanged, _source, &StationPlayer::takeTitle);
    auto started = _source->setRunningState(true);
    if (started)
        started = _source->setPlayThrough(true);
    if (!started) {
        stop();
        QMErrorPresenter::presentError(started.error(), _button->window());
    }
    tell();
}

void StationPlayer::stop() {
    if (const auto source = std::exchange(_source, nullptr))
        (void)source->setRunningState(false); // stopping can't fail
    _heard.clear();
    tell();
}

void StationPlayer::follow(const platform::Notice &notice) {
    if (notice.object != _source)
        return; // comes from an earlier station
    const auto problem = _source->problem();
    if (problem && problem->code != QMInternetStreamSource::Waiting) {
        stop();
        QMErrorPresenter::showMessage(tr("The station cannot be played"), problem->text, _button->window());
    }
    tell();
}

void StationPlayer::takeTitle(const platform::Notice &notice) {
    if (notice.object == _source)
        _heard = notice.details.value<QMRecorderSource::Title>().text;
    tell();
}

QString StationPlayer::state() const {
    if (!_source)
        return {};
    const auto problem = _source->problem();
    return problem ? problem->text : _heard.isEmpty() ? _source->device().text("stream") : _heard;
}

Station StationPlayer::found() const {
    if (!_source || _source->problem())
        return {};
    const QMInternetStreamer &streamer = *_source->streamer();
    const QVariantMap response = streamer.response();
    return {{"format", streamer.format()},
            {"bitrate", streamer.bitrate()},
            {"stream", response["icy-name"]},
            {"genre", response["icy-genre"]}};
}

void StationPlayer::tell() {
    _button->setText(isPlaying() ? tr("Stop") : _title);
    _button->setIcon(platform::tintedIcon(isPlaying() ? ":/icons/stop.svg" : ":/icons/play.svg"));
    Q_EMIT changed();
}

#include "moc_StationPlayer.cpp"
