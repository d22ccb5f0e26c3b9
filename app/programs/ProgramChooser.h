#pragma once

#include "app/programs/RecordedProgram.h"
#include "platform/audio/Devices.h"
#include "platform/events/Notifications.h"

#include <QWidget>

class QComboBox;
class QLabel;
class QMSoundSourceFactory;

/// A list of the programs that can currently be recorded. The chosen one stays in the list even if it isn't
/// running.
class ProgramChooser : public QWidget {
    Q_OBJECT
public:
    /// Creates the list. The factory's settings contain the chosen program.
    explicit ProgramChooser(std::shared_ptr<QMSoundSourceFactory> factory);

private:
    void follow();
    void followChoice(const platform::Notice &) { follow(); }
    void fill();
    void take(int index);

    const std::shared_ptr<QMSoundSourceFactory> _factory;
    std::vector<platform::AudioProgram> _programs; ///< in the order of the list
    QComboBox *const _list;
    QLabel *const _note;
};
