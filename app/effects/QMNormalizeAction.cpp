#include "app/effects/QMNormalizeAction.h"

#include "app/effects/QMChannelEffect.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMLevelController.h"
#include "framework/effects/QMLevelSettings.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/SoundLevels.h"
#include "framework/services/QMTaskSplitter.h"

#include <algorithm>
#include <cmath>

/// "ref" determines what is measured: 0 stands for peaks, and 1 for the power.
static const QVariantMap defaults = {{"ref", 0}, {"indep", false}, {"level", 1.0}, {"unit", 0}};

QMNormalizeAction::QMNormalizeAction() :
    QMStandardBatchAction("QMNormalizeAction", tr("Normalize"), defaults) {
    setChannels(1, 2);
}

QString QMNormalizeAction::nameWithSettings(const QVariant &settings) const {
    const QVariantMap map = settings.toMap();
    const QString name =
        map["ref"].toInt() ? tr("Normalize RMS power to %1") : tr("Normalize amplitude to %1");
    return name.arg(QMLevelSettings::text(map));
}

QMSettingsDialog *QMNormalizeAction::makeController() const {
    return new QMLevelController("Normalize", "QMNormalizeSettings", defaults);
}

/// Returns the smallest difference between two samples of this quality.
static double finestStep(const QMSoundQuality &quality) {
    return std::ldexp(1.0, 1 - 8 * std::min(quality.bytes(), 3));
}

/// Returns the gains that make sounds with these levels as loud as wanted. Levels that are already right,
/// except for rounding, aren't changed. Neither is silence.
static QMChannelGains gainsFor(std::vector<double> levels, double wanted, bool eachByItself, double step) {
    if (!eachByItself)
        std::ranges::fill(levels, std::ranges::max(levels));
    std::vector<float> gains;
    for (const double level : levels)
        gains.push_back(level > 0 && std::abs(wanted - level) > step ? float(wanted / level) : 1);
    return QMChannelGains(gains);
}

platform::Result<> QMNormalizeAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                            QMProcessing &task) const {
    const QVariantMap map = settings().toMap();
    const QMSoundSelection range = rangeForEffect(track, selected);
    if (range.isEmpty())
        return {};
    QMTaskSplitter steps(task, 2);
    const auto levels =
        (map["ref"].toInt() ? loudestPowers : peakLevels)(track.sound()->data(), range, steps);
    if (!levels)
        return levels.error();
    steps.startNextTask();
    const QMChannelGains gains = gainsFor(*levels, map["level"].toDouble(), map["indep"].toBool(),
                                          finestStep(track.sound()->quality()));
    if (gains.changeNothing())
        return {};
    return applyToTrack(*std::make_shared<QMChannelEffect>(tr("Normalize"), gains), track, range, steps);
}
