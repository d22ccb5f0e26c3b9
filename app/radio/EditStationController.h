#pragma once

#include "app/radio/StationDirectory.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

class QLabel;
class StationPlayer;

/// The sheet in which the user adds or changes an own station. A test listens to it, and fills in what the
/// station says about itself; without one, the sheet doesn't end with OK.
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
