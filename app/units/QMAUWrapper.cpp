#include "app/units/QMAUWrapper.h"

QMAUWrapper::QMAUWrapper(const QMAudioUnitsHolder &holder) :
    _holder(holder), _settings({{"params", QVariantMap{{"uri", holder.uri}}}}) {}

QMAUWrapper::~QMAUWrapper() = default;

bool QMAUWrapper::isInstalled() const { return QMAudioUnitsHolder::holderForUri(_holder.uri).has_value(); }

QVariantMap QMAUWrapper::settings() const {
    const std::lock_guard lock(_mutex);
    return _settings;
}

void QMAUWrapper::setSettings(const QVariantMap &settings) {
    if (settings["params"].toMap()["uri"] != _holder.uri)
        return;
    const std::lock_guard lock(_mutex);
    _settings = settings;
}

bool QMAUWrapper::initialiseWithFormat(const platform::StreamDescription &) { return false; }

int64_t QMAUWrapper::latency() const { return 0; }

void QMAUWrapper::process(const platform::AudioBuffers &, int64_t) {}

std::shared_ptr<QMEffectUnit> QMAUWrapper::another() const { return std::make_shared<QMAUWrapper>(_holder); }
