/*
 * Hands two sources to QMSourceCombiner, left first, each wrapped in a conversion to a single
 * channel at its own rate.
 */
#include "framework/sources/QMSoundMerger.h"

#include "framework/sources/QMAudioConverter.h"

static std::shared_ptr<QMAudioSource> mono(const std::shared_ptr<QMAudioSource> &source) {
    return QMAudioConverter::convertedTo(platform::StreamDescription::native(source->format().rate, 1),
                                         source);
}

QMSoundMerger::QMSoundMerger(const std::shared_ptr<QMAudioSource> &left,
                             const std::shared_ptr<QMAudioSource> &right) :
    QMSourceCombiner({mono(left), mono(right)}) {}
