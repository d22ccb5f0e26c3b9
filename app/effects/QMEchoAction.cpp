#include "app/effects/QMEchoAction.h"

#include "app/effects/QMEchoEffect.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMLevelController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <cmath>

static const QVariantMap echoDefaults = {
    {"level", 0.5}, {"unit", 0}, {"delay", 100.0}, {"further", false}, {"duration", 0.4}};

namespace {

class QMEchoController : public QMLevelController {
public:
    QMEchoController() : QMLevelController("EchoWindow", "QMEchoSettings2", echoDefaults) {}

protected:
    std::shared_ptr<QMEffectSource> preview() override { return _effect; }
    void updateSettings() override { _effect->setSettings(QMEcho(settings())); }

private:
    const std::shared_ptr<QMEchoEffect> _effect = std::make_shared<QMEchoEffect>(QMEcho(echoDefaults));
};

} // namespace

QMEchoAction::QMEchoAction() : QMStandardBatchAction("QMEchoAction", tr("Echo"), echoDefaults) {
    setChannels(1, 2);
}

QMSettingsDialog *QMEchoAction::makeController() const { return new QMEchoController; }

platform::Result<> QMEchoAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                       QMProcessing &task) const {
    const QVariantMap map = settings().toMap();
    if (map["level"].toDouble() == 0)
        return {};
    const auto effect = std::make_shared<QMEchoEffect>(QMEcho(map));
    QMSoundSelection range = rangeForEffect(track, selected);
    if (map["further"].toBool()) {
        const int64_t wanted = std::llround(map["duration"].toDouble() * track.sound()->quality().rate());
        const int64_t end = track.extendSelection(range, wanted).end(); // limited to the end of the clip
        effect->setTail(end - range.end());
        range.setEnd(end);
    }
    return applyToTrack(*effect, track, range, task);
}
