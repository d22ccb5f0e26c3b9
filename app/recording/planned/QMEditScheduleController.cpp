#include "app/recording/planned/QMEditScheduleController.h"

#include "app/recording/QMSoundDumper.h"
#include "app/recording/QMSoundRecorder.h"
#include "app/recording/planned/PlannedRecording.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "framework/dialogs/QMLocationController.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/inputs/QMSoundDeviceController.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/system/UserDefaults.h"

#include <QPushButton>

static QVariantMap chosenProgram() {
    const auto programs = QMSoundSourceFactory::forPrograms;
    return programs ? programs->settings() : QVariantMap();
}

QMEditScheduleController::QMEditScheduleController(const QVariantMap &schedule) :
    QMGenericModalController("RecorderSettings"),
    _device(form()->findChild<QMSoundDeviceController *>()),
    _program(chosenProgram()) {
    _settings.setValues(schedule);
    _settings.setValue("configuration",
                       QMSoundRecorder::knownConfiguration(schedule["configuration"].toInt()));
    form()->findChild<QMLocationController *>()->setOriginal(tr("No folder: open in a window"));
    prepareFormats();
    adjustDeviceController();
    bindTo(&_settings);
}

/// Restores the program that was chosen before. The list showed the choice for this recording, which doesn't
/// apply to others.
QMEditScheduleController::~QMEditScheduleController() {
    if (chosenProgram() != _program)
        QMSoundSourceFactory::forPrograms->setSettings(_program);
}

// --- The format

std::shared_ptr<const QMSoundFormat> QMEditScheduleController::format() const {
    return QMSoundFormatManager::sharedInstance().formatForName(_settings.value("formatName").toString());
}

/// Fills the list of formats. A format that doesn't exist any more is replaced by the native one.
void QMEditScheduleController::prepareFormats() {
    auto *formats = form()->findChild<QComboBox *>("formatName");
    for (const auto &format : QMSoundDumper::formats())
        formats->addItem(format->localizedFormatName(), format->formatName());
    if (formats->findData(_settings.value("formatName")) < 0)
        _settings.setValue("formatName", "Velmora");
    connect(&_settings, &platform::Settings::changed, this, &QMEditScheduleController::showFormat);
    connect(form()->findChild<QPushButton *>("formatSettings"), &QPushButton::clicked, this,
            &QMEditScheduleController::doSettings);
    showFormat();
}

void QMEditScheduleController::showFormat() {
    form()
        ->findChild<QPushButton *>("formatSettings")
        ->setEnabled(format() && format()->properties().hasSettings);
}

void QMEditScheduleController::doSettings() {
    QVariantMap settings = _settings.value("formatSettings").toMap();
    if (format()->settingsForMetadata(settings, PlannedRecording::qualityOf(_settings.values())))
        _settings.setValue("formatSettings", settings);
}

// --- The input

/// Shows the schedule's input. If it isn't available now, the schedule keeps it unless the user chooses
/// another one.
void QMEditScheduleController::adjustDeviceController() {
    _device->setDirection(QMChannelMap::Input);
    const QString summary = _settings.value("device").toString();
    const auto inputs = deviceList(QMChannelMap::Input);
    const QMDeviceDescription *input = deviceMatching(summary, inputs);
    _device->select(input ? *input : QMDeviceDescription{{{"id", summary}}, nullptr});
    const QVariantMap settings = _settings.value("deviceSettings").toMap();
    if (const QMDeviceDescription *shown = _device->deviceDescription(); shown && !settings.isEmpty())
        shown->factory->setSettings(settings);
}

void QMEditScheduleController::takeDevice() {
    const QMDeviceDescription *device = _device->deviceDescription();
    if (!device)
        return;
    _settings.setValue("device", device->summary());
    _settings.setValue("deviceSettings", _device->deviceSettings());
}

// --- Checking the settings

bool QMEditScheduleController::validateDialog() {
    if (!QMGenericModalController::validateDialog())
        return false;
    const bool removesOld = platform::UserDefaults::standard().boolean("QMRemoveSchedules");
    if (removesOld && QMRecordingScheduler::isOver(_settings.values())) {
        QMErrorPresenter::showMessage(tr("This time has passed"),
                                      tr("Choose a later time, or let the recording repeat."), this);
        return false;
    }
    if (_settings.value("fileName").toString().trimmed().isEmpty()) {
        QMErrorPresenter::showMessage(tr("The recording has no name"), tr("Enter a name for its file."),
                                      this);
        return false;
    }
    takeDevice();
    return true;
}

#include "moc_QMEditScheduleController.cpp"
