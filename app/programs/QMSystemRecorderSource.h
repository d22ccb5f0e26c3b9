#pragma once

#include "app/programs/RecordedProgram.h"
#include "framework/inputs/QMSoundRecorderSource.h"

/// What other programs play: one of them, or all but the editor. The user goes on hearing them. While the
/// chosen one plays nothing there is silence, and a problem() that says so; nobody else takes its place.
class QMSystemRecorderSource : public QMSoundRecorderSource {
    Q_DECLARE_TR_FUNCTIONS(QMSystemRecorderSource)
public:
    QMSystemRecorderSource();

    void setDevice(const QMDeviceDescription &description) override;
    /// Without a program it is the one that the user chooses, also from now on.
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
    bool _hasItsOwn = false; ///< program, whatever the user chooses
};
