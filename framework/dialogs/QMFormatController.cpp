#include "framework/dialogs/QMFormatController.h"

static QString nameInMetadata(const QString &key) {
    return "QM" + key.left(1).toUpper() + key.mid(1).toLower();
}

QVariant QMFormatSettings::value(const QString &key) const {
    return DictionarySettings::value(nameInMetadata(key));
}

void QMFormatSettings::setValue(const QString &key, const QVariant &value) {
    DictionarySettings::setValue(nameInMetadata(key), value);
    Q_EMIT changed(key);
}

QMFormatController::QMFormatController(const QString &form, std::unique_ptr<QMFormatSettings> settings) :
    QMGenericModalController(form), _settings(std::move(settings)) {
    bindTo(_settings.get());
}

bool QMFormatController::runModalForPrefs(QVariantMap &prefs) {
    _settings->setValues(prefs);
    if (!runModal())
        return false;
    prefs = _settings->values();
    return true;
}
