#include "app/document/QMSoundQualityController.h"

#include "framework/model/QMSoundQuality.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

QVariantMap QMSoundQualityController::defaults() {
    return {{"rate", 44100.0F}, {"depth", 16}, {"resample", false}, {"quantize", false}, {"dither", false}};
}

QMSoundQualityController::QMSoundQualityController() : QMSettingsDialog("ChangeQuality", {}, defaults()) {
    auto *depth = form()->findChild<QComboBox *>("depth");
    for (const int bits : {8, 16, 24, 32})
        depth->addItem(tr("%1 bit").arg(bits), bits);
    for (const char *name : {"channels", "channelsLabel"})
        form()->findChild<QLabel *>(name)->hide();
}

void QMSoundQualityController::setChannels(int channels) {
    auto *shown = form()->findChild<QLabel *>("channels");
    shown->setText(channels == 1 ? tr("Mono") : channels == 2 ? tr("Stereo") : QString::number(channels));
    shown->show();
    form()->findChild<QLabel *>("channelsLabel")->show();
}

void QMSoundQualityController::hideRounding() {
    for (const char *name : {"quantize", "dither"})
        form()->findChild<QWidget *>(name)->hide();
}

/// Rejects rates that the field accepts but documents don't support.
bool QMSoundQualityController::validateDialog() {
    if (!QMSettingsDialog::validateDialog())
        return false;
    if (QMSoundQuality::isRate(settings()["rate"].toDouble()))
        return true;
    auto *field = form()->findChild<QComboBox *>("rate")->lineEdit();
    field->setFocus();
    field->selectAll();
    return false;
}
