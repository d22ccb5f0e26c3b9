#pragma once

#include "framework/sources/QMSourceCombiner.h"

/// Two sources as the left and the right channel, each mixed down to one.
class QMSoundMerger : public QMSourceCombiner {
public:
    QMSoundMerger(const std::shared_ptr<QMAudioSource> &left, const std::shared_ptr<QMAudioSource> &right);
};
