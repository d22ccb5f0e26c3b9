#include "framework/effects/QMStandardBatchAction.h"

#include "framework/dialogs/QMSettingsDialog.h"

void QMStandardBatchAction::doSettings(QWidget *window, const std::function<void()> &changed) {
    QMSettingsDialog *dialog = makeController();
    if (!dialog)
        return;
    dialog->doSetSettings(_settings.toMap());
    const auto self = std::static_pointer_cast<QMStandardBatchAction>(shared_from_this());
    dialog->runModalWithParent(window, [self, dialog, changed](QMGenericModalController::Answer answer) {
        if (answer != QMGenericModalController::OK)
            return;
        self->setSettings(dialog->settings());
        if (changed)
            changed();
    });
}

QStringList QMStandardBatchAction::archivedClasses() const {
    QStringList classes = QMBatchAction::archivedClasses();
    classes.insert(1, "QMStandardBatchAction");
    return classes;
}

void QMStandardBatchAction::encode(platform::ArchiveEncoder &encoder) const {
    QMBatchAction::encode(encoder);
    if (_settings.isValid())
        encoder.setObject("QMSettings", _settings);
}

void QMStandardBatchAction::decode(const platform::ArchiveDecoder &decoder) {
    QMBatchAction::decode(decoder);
    _settings = decoder.value("QMSettings");
}
