#include "app/programs/QMSystemRecorderSource.h"

#include "app/programs/QMDriverCommunicator.h"
#include "app/programs/VirtualOutput.h"

using platform::AudioRoute;

QMSystemRecorderSource::QMSystemRecorderSource() {
    platform::Notifications::observe(this, RecordedProgram::Chosen, nullptr,
                                     &QMSystemRecorderSource::followChoice);
}

void QMSystemRecorderSource::setDevice(const QMDeviceDescription &description) {
    _device = description;
    beginAnew();
    record(_program);
}

void QMSystemRecorderSource::setSettings(const QVariantMap &settings) {
    _hasItsOwn = settings.contains("bundleID");
    const auto program = _hasItsOwn ? RecordedProgram::fromSettings(settings) : RecordedProgram::chosen();
    if (program != _program)
        record(program);
}

void QMSystemRecorderSource::followChoice(const platform::Notice &) {
    if (!_hasItsOwn)
        setSettings({});
}

void QMSystemRecorderSource::record(const RecordedProgram &program) {
    _program = program;
    moveTo(program.id == VirtualOutput::Id ? program.id : AudioRoute::Program + program.id);
}

platform::Result<> QMSystemRecorderSource::startPushing() {
    if (_program.id == VirtualOutput::Id)
        QMDriverCommunicator::sharedInstance().checkVVDInstalled();
    return QMSoundRecorderSource::startPushing();
}

std::optional<platform::Error> QMSystemRecorderSource::problem() const {
    if (!runningState() || _program.isThere())
        return QMSoundRecorderSource::problem();
    return platform::Error{
        "QMSystemRecorderSource", 1,
        tr("“%1” is not playing. Silence is recorded until it does.").arg(_program.title())};
}
