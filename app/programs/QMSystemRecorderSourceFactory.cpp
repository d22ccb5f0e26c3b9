#include "app/programs/QMSystemRecorderSourceFactory.h"

#include "app/programs/ProgramChooser.h"
#include "app/programs/QMSystemRecorderSource.h"

QMSystemRecorderSourceFactory::QMSystemRecorderSourceFactory() {
    QMSoundSourceFactory::setSettings(RecordedProgram::chosen().settings());
}

QWidget *QMSystemRecorderSourceFactory::makeSettingsView() { return new ProgramChooser(shared_from_this()); }

void QMSystemRecorderSourceFactory::setSettings(const QVariantMap &settings) {
    QMSoundSourceFactory::setSettings(settings);
    RecordedProgram::fromSettings(settings).choose();
}

std::shared_ptr<QMRecorderSource> QMSystemRecorderSourceFactory::makeSource() {
    return std::make_shared<QMSystemRecorderSource>();
}
