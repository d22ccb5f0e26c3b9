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
    record();
}

void QMSystemRecorderSource::setSettings(const QVariantMap &settings) {
    _hasItsOwn = settings.contains("bundleID");
    const QString before = _program.id;
    _program = _hasItsOwn ? RecordedProgram::fromSettings(settings) : RecordedProgram::chosen();
    if (_program.id != before)
        record();
}

void QMSystemRecorderSource::followChoice(const platform::Notice &) {
    if (!_hasItsOwn)
        setSettings({});
}

void QMSystemRecorderSource::record() {
    moveTo(_program.id == VirtualOutput::Id ? _program.id : AudioRoute::Program + _program.id);
}

platform::Result<> QMSystemRecorderSource::startPushing() {
    if (_program.id == VirtualOutput::Id)
        QMDriverCommunicator::sharedInstance().checkVVDInstalled();
    return QMSoundRecorderSource::startPushing();
}

QString QMSystemRecorderSource::title() const {
    const QString program = _program.title();
    return program.isEmpty() ? QMSoundRecorderSource::title() : program;
}

std::optional<platform::Error> QMSystemRecorderSource::problem() const {
    if (!runningState() || _program.isThere() || !platform::Devices::shared().areAvailable())
        return QMSoundRecorderSource::problem();
    return platform::Error{
        "QMSystemRecorderSource", 1,
        tr("“%1” is not playing. Silence is recorded until it does.").arg(_program.title())};
}
