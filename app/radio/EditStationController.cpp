#include "app/radio/EditStationController.h"

#include "app/radio/StationPlayer.h"
#include "app/radio/StreamAddress.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

EditStationController::EditStationController(const Station &station) :
    QMGenericModalController("EditStation"),
    _player(new StationPlayer(form()->findChild<QPushButton *>("test"), tr("Test"))),
    _type(form()->findChild<QLabel *>("type")) {
    form()->findChild<QComboBox *>("genre")->addItems(
        platform::UserDefaults::standard().value("QMStreamGenres").toStringList());
    _settings.setValues(station);
    bindTo(&_settings);
    connect(_player, &StationPlayer::playRequested, this, [this] { _player->play(this->station()); });
    connect(_player, &StationPlayer::changed, this, &EditStationController::takeFound);
    takeFound();
}

Station EditStationController::station() const {
    Station station = _settings.values();
    for (const char *key : {"stream", "genre"})
        station[key] = station[key].toString().trimmed();
    station["url"] = wholeAddress(station["url"].toString());
    station["editable"] = "1";
    return station;
}

/// Fills in the station's own description, but doesn't replace text that the user has typed.
void EditStationController::takeFound() {
    const Station found = _player->found();
    for (auto value = found.begin(); value != found.end(); ++value) {
        const bool isTyped = value.key() == "stream" || value.key() == "genre";
        if (!isTyped || _settings.value(value.key()).toString().trimmed().isEmpty())
            _settings.setValue(value.key(), *value);
    }
    const QString format = _settings.value("format").toString();
    const QString known = format.isEmpty()
                              ? tr("Unknown format")
                              : QString("%1 (%2)").arg(format, _settings.value("bitrate").toString());
    _type->setText(_player->isPlaying() && found.isEmpty() ? _player->state() : known);
}

bool EditStationController::validateDialog() {
    if (!QMGenericModalController::validateDialog())
        return false;
    const Station station = this->station();
    if (station["format"].toString().isEmpty()) {
        const auto test = [self = QPointer(this), station](QMErrorPresenter::Answer) {
            if (self && !self->_player->isPlaying())
                self->_player->play(station);
        };
        QMErrorPresenter::showInfo(
            {.message = tr("This station has not been tested"),
             .description = tr("The test starts now. It finds out the stream's format and its name.")},
            this, test);
        return false;
    }
    if (station["stream"].toString().isEmpty()) {
        QMErrorPresenter::showMessage(tr("This station has no name"),
                                      tr("The name is shown in the list of stations."), this);
        return false;
    }
    return true;
}

void EditStationController::done(int answer) {
    _player->stop();
    QMGenericModalController::done(answer);
}

#include "moc_EditStationController.cpp"
