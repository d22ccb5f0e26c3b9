#include "framework/effects/QMKeyedBatchAction.h"

void QMKeyedBatchAction::encode(platform::ArchiveEncoder &encoder) const {
    QMBatchAction::encode(encoder);
    for (const auto &[key, value] : settings().toMap().asKeyValueRange())
        if (value.typeId() == QMetaType::Bool)
            encoder.setBool(key, value.toBool());
        else
            encoder.setFloat(key, value.toFloat());
}

void QMKeyedBatchAction::decode(const platform::ArchiveDecoder &decoder) {
    QMBatchAction::decode(decoder);
    QVariantMap settings = this->settings().toMap();
    for (const QString &key : settings.keys()) {
        QVariant value = decoder.value(key);
        if (!value.isValid())
            value = _missing.value(key, 0);
        value.convert(settings[key].metaType());
        settings[key] = value;
    }
    setSettings(settings);
}
