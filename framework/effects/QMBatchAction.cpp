#include "framework/effects/QMBatchAction.h"

void QMBatchAction::encode(platform::ArchiveEncoder &encoder) const { encoder.setObject("QMName", _name); }

void QMBatchAction::decode(const platform::ArchiveDecoder &decoder) {
    _name = decoder.value("QMName").toString();
}
