#include "app/effects/QMStereoAction.h"

#include "app/effects/QMChannelEffect.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMEffectController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QPushButton>
#include <cmath>

static const QVariantMap stereoDefaults = {
    {"balance", 0.0}}; // -1: only the left side can be heard; 1: only the right side

static QMChannelGains swapped() {
    QMChannelGains gains({0, 0});
    gains.gain(0, 1) = gains.gain(1, 0) = 1;
    return gains;
}

/// Returns the gains for a balance. Half of the side that gets quieter is mixed into the other side.
static QMChannelGains balanced(double balance) {
    const double left = std::max(balance, 0.0), right = std::max(-balance, 0.0);
    QMChannelGains gains({float(1 - left - right / 2), float(1 - right - left / 2)});
    gains.gain(0, 1) = float(left / 2);
    gains.gain(1, 0) = float(right / 2);
    return gains;
}

namespace {

class QMBalanceController : public QMEffectController {
    Q_DECLARE_TR_FUNCTIONS(QMBalanceController)
public:
    QMBalanceController() : QMEffectController("Balance", "QMBalanceSettings", stereoDefaults) {
        form()->findChild<QMDisplaySlider *>("balance")->setDisplay([](double balance) {
            const auto percent = int(std::lround(std::abs(balance) * 100));
            return percent == 0  ? tr("Center")
                   : balance < 0 ? tr("%1 % left").arg(percent)
                                 : tr("%1 % right").arg(percent);
        });
        connect(form()->findChild<QPushButton *>("makeFlat"), &QPushButton::clicked, this,
                [this] { doSetSettings(stereoDefaults); });
    }

protected:
    std::shared_ptr<QMEffectSource> preview() override { return _effect; }
    void updateSettings() override { _effect->setSettings(balanced(settings()["balance"].toDouble())); }

private:
    const std::shared_ptr<QMChannelEffect> _effect =
        std::make_shared<QMChannelEffect>(QString(), balanced(0));
};

} // namespace

QMStereoAction::QMStereoAction(Type type) :
    QMStandardBatchAction("QMStereoAction", {}, type == Balance ? QVariant(stereoDefaults) : QVariant()),
    _type(type) {}

QString QMStereoAction::title() const {
    switch (_type) {
    case SwapChannels:
        return tr("Swap Channels");
    case InvertPhase:
        return tr("Invert Phase");
    default:
        return tr("Balance");
    }
}

QMSettingsDialog *QMStereoAction::makeController() const {
    return _type == Balance ? new QMBalanceController : nullptr;
}

bool QMStereoAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    return QMStandardBatchAction::canChange(track, selected) && !leaves(track, selected);
}

/// Returns whether the sound stays the same. A single channel can't be swapped or balanced.
bool QMStereoAction::leaves(const QMTrack &track, const QMSoundSelection &selected) const {
    return _type != InvertPhase &&
           (track.sound()->quality().channels() != 2 || selected.numberSelected(2) != 2);
}

platform::Result<> QMStereoAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                         QMProcessing &task) const {
    const QMSoundSelection range = rangeForEffect(track, selected);
    const int channels = range.numberSelected(track.sound()->quality().channels());
    const QMChannelGains gains = _type == SwapChannels  ? swapped()
                                 : _type == InvertPhase ? QMChannelGains(std::vector(size_t(channels), -1.0F))
                                                        : balanced(settings().toMap()["balance"].toDouble());
    if (gains.changeNothing())
        return {};
    return applyToTrack(*std::make_shared<QMChannelEffect>(title(), gains), track, range, task);
}

void QMStereoAction::encode(platform::ArchiveEncoder &encoder) const {
    encoder.setInteger("QMEffectType", _type);
    QMStandardBatchAction::encode(encoder);
}

void QMStereoAction::decode(const platform::ArchiveDecoder &decoder) {
    _type = decoder.value("QMEffectType").toInt();
    QMStandardBatchAction::decode(decoder);
}
