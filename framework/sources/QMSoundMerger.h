#pragma once

#include "framework/sources/QMSourceCombiner.h"

/// Combines two sources to the left and the right channel. Each source is mixed to mono first.
class QMSoundMerger : public QMSourceCombiner {
public:
    QMSoundMerger(const std::shared_ptr<QMAudioSource> &left, const std::shared_ptr<QMAudioSource> &right);
};
