#include "app/effects/QMSoundTouchController.h"

#include "app/effects/QMSoundTouchSettings.h"
#include "app/effects/QMTimePitchEffect.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/desktop/Refusal.h"

#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

QMSoundTouchController::QMSoundTouchController() : QMSoundTouchController(new QMSoundTouchSettings) {}

QMSoundTouchController::QMSoundTouchController(QMSoundTouchSettings *settings) :
    QMEffectController("SoundTouch", "QMSoundTouchSettings2", QMSoundTouchSettings::defaults,
                       std::unique_ptr<platform::DictionarySettings>(settings)),
    _touch(settings),
    _length(form()->findChild<QLineEdit *>("resLength")),
    _effect(std::make_shared<QMTimePitchEffect>(QMTimePitch())) {
    _effect->setRealTime(true);
    connect(form()->findChild<QPushButton *>("reset"), &QPushButton::clicked, _touch,
            &QMSoundTouchSettings::reset);
    connect(_length, &QLineEdit::editingFinished, this, &QMSoundTouchController::setResLength);
    static_cast<QFormLayout *>(form()->layout())->setRowVisible(_length, false);
}

void QMSoundTouchController::setTrack(const std::shared_ptr<QMTrack> &track) {
    QMEffectController::setTrack(track);
    static_cast<QFormLayout *>(form()->layout())->setRowVisible(_length, length() > 0);
}

std::shared_ptr<QMEffectSource> QMSoundTouchController::preview() { return _effect; }

int64_t QMSoundTouchController::length() const {
    return track() ? rangeForEffect(*track(), track()->sound()->selection()).length() : 0;
}

double QMSoundTouchController::tempo() const { return track()->metadata()->value(key::Beats).toDouble(); }

QString QMSoundTouchController::resLength() const {
    const double speed = settings()["speed"].toDouble() / 100;
    if (length() == 0 || speed < 1e-6)
        return {};
    return QMSoundUnitManager::stringForLength(int64_t(double(length()) / speed), rate(), tempo());
}

void QMSoundTouchController::updateSettings() {
    _length->setText(resLength());
    _effect->setSettings(QMTimePitch(QMSoundTouchSettings::parameters(settings())));
}

/// Takes over the length that the user has typed. Returns false if it isn't valid.
bool QMSoundTouchController::setResLength() {
    if (!_length->isModified() || length() == 0)
        return true;
    const auto typed = QMSoundUnitManager::lengthForString(_length->text(), rate(), tempo());
    const double speed = typed ? double(length()) / double(std::max<int64_t>(*typed, 1)) : 0;
    if (speed < 0.5 || speed > 2) {
        platform::Refusal::show(
            _length, typed ? tr("The new length should be between half and twice the original length.")
                           : QMSoundUnitManager::typingHelp());
        return false;
    }
    _touch->setValue("speed", 100 * speed);
    return true;
}

bool QMSoundTouchController::validateDialog() {
    if (!QMEffectController::validateDialog())
        return false;
    if (setResLength())
        return true;
    _length->setFocus();
    return false;
}

#include "moc_QMSoundTouchController.cpp"
