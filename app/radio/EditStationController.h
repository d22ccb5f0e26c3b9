#pragma once

#include "app/radio/StationDirectory.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

class QLabel;
class StationPlayer;

/// The sheet in which the user adds or changes a station of his own. Playing the station fills in its own
/// description. The user can only press OK after the station has been played.
class EditStationController : public QMGenericModalController {
    Q_OBJECT
public:
    explicit EditStationController(const Station &station);

    Station station() const;
    void done(int answer) override;

protected:
    bool validateDialog() override;

private:
    void takeFound();

    platform::DictionarySettings _settings;
    StationPlayer *_player;
    QLabel *_type;
};
