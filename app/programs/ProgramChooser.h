#pragma once

#include "app/programs/RecordedProgram.h"
#include "platform/audio/Devices.h"
#include "platform/events/Notifications.h"

#include <QWidget>

class QComboBox;
class QLabel;
class QMSoundSourceFactory;

/// "Record from:" and the programs that can be heard, as they come and go. The chosen one stays in the list.
class ProgramChooser : public QWidget {
    Q_OBJECT
public:
    /// The program is in the settings of the factory.
    explicit ProgramChooser(std::shared_ptr<QMSoundSourceFactory> factory);

private:
    void follow();
    void followChoice(const platform::Notice &) { follow(); }
    void fill();
    void take(int index);

    const std::shared_ptr<QMSoundSourceFactory> _factory;
    std::vector<platform::AudioProgram> _programs; ///< in the list
    QComboBox *const _list;
    QLabel *const _note;
};
