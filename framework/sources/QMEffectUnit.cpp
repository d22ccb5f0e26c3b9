/*
 * Copies a unit by way of its subclass's another() and settings(), and archives any kind of unit
 * under the same keys.
 */
#include "framework/sources/QMEffectUnit.h"

std::shared_ptr<QMEffectUnit> QMEffectUnit::copy() const {
    auto copy = another();
    copy->setSettings(settings());
    copy->setBypass(_bypass);
    return copy;
}

void QMEffectUnit::encode(platform::ArchiveEncoder &encoder) const {
    const QVariantMap settings = this->settings();
    encoder.setObject("QMIdentifier", name() + '-' + manufacturer());
    encoder.setObject("QMAUName", name());
    // Empty settings are written as an invalid variant, not as an empty map.
    encoder.setObject("QMSettings", settings.isEmpty() ? QVariant() : settings);
    encoder.setBool("QMBypass", _bypass);
    encoder.setBytes("QMFormat", QByteArray(40, 0)); // no reader uses this value
}
