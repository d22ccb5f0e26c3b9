#pragma once

#include "app/programs/RecordedProgram.h"
#include "framework/inputs/QMSoundRecorderSource.h"

/// Records what other programs play: a single program, or all except the editor. The user still hears them.
/// While the chosen program plays nothing, silence is recorded, and problem() says so; no other program takes
/// its place.
class QMSystemRecorderSource : public QMSoundRecorderSource {
    Q_DECLARE_TR_FUNCTIONS(QMSystemRecorderSource)
public:
    QMSystemRecorderSource();

    void setDevice(const QMDeviceDescription &description) override;
    /// Sets the program. Settings without one follow the user's choice, also when it changes later.
    void setSettings(const QVariantMap &settings) override;

    QString title() const override; ///< of the program
    std::optional<platform::Error> problem() const override;

    bool canPlayThrough() const override { return false; }

protected:
    platform::Result<> startPushing() override;

private:
    void followChoice(const platform::Notice &);
    void record();

    RecordedProgram _program = RecordedProgram::chosen();
    bool _hasItsOwn = false; ///< a program from the settings, independent of the user's choice
};
