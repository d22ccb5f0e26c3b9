#include "app/repair/QMInterpolateAction.h"

#include "app/repair/QMRepairSource.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

QMInterpolateAction::QMInterpolateAction(Channels channels) :
    QMStandardBatchAction("QMInterpolateAction", tr("Interpolate"),
                          channels == Selected ? QVariant() : QVariantMap{{"type", int(channels)}}) {}

bool QMInterpolateAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    const auto sound = track.sound();
    return isShort(selected.within(sound->length()).length(), sound->quality().rate());
}

platform::Result<> QMInterpolateAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                              QMProcessing &task) const {
    QMSoundSelection range = selected.within(track.sound()->length());
    uint16_t repaired = QMSoundSelection::AllChannels; // within the channels of the range
    const int type = settings().toMap()["type"].toInt();
    if (track.sound()->quality().channels() == 2 && (type == Left || type == Right)) {
        // Keeps both channels selected afterwards if they are now.
        range.setMask(range.mask() | uint16_t(type));
        if (range.numberSelected(2) == 2)
            repaired = uint16_t(type);
    }
    const auto source = std::make_shared<QMRepairSource>(range.length(), repaired);
    source->setEffectName(title());
    return applyToTrack(*source, track, range, task, QMSeams::Hard);
}
