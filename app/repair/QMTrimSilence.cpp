#include "app/repair/QMTrimSilence.h"

#include "app/document/UndoStep.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/model/SampleSearch.h"
#include "framework/services/QMTaskSplitter.h"

#include <cmath>

using platform::Result;

static const QVariantMap defaults = {{"QMTotal", true},   {"QMLevel", -100.0},      {"QMTrimStart", true},
                                     {"QMTrimEnd", true}, {"QMLeftoverStart", 0.0}, {"QMLeftoverEnd", 0.0}};

QMTrimSilence::QMTrimSilence() :
    QMKeyedBatchAction("QMTrimSilence", tr("Trim Silence"), defaults,
                       {{"QMTrimStart", true}, {"QMTrimEnd", true}}) {}

QString QMTrimSilence::nameWithSettings(const QVariant &settings) const {
    return settings.toMap()["QMTotal"].toBool() ? tr("Trim Total Silence") : tr("Trim Silence");
}

QMSettingsDialog *QMTrimSilence::makeController() const {
    return new QMSettingsDialog("TrimSilence", {}, defaults);
}

namespace {

/// The silence at one end of a sound.
struct End {
    int64_t kept = 0; ///< the frames of silence that are left
    int64_t cut = 0;
};

} // namespace

/// Measures the silence at one end. Slightly more than the setting is left, so that the sound doesn't begin
/// abruptly.
static Result<End> endOf(const QMSoundData &data, const QVariantMap &settings, bool atEnd,
                         QMProcessing &task) {
    constexpr float Nothing = 1e-8F;
    constexpr int64_t Margin = 2;
    if (!settings[atEnd ? "QMTrimEnd" : "QMTrimStart"].toBool())
        return End();
    const float level =
        settings["QMTotal"].toBool() ? Nothing : std::pow(10.0F, settings["QMLevel"].toFloat() / 20);
    const auto silent = silentFrames(data, level, atEnd, task);
    if (!silent)
        return platform::Error::cancelled();
    const double leftover = settings[atEnd ? "QMLeftoverEnd" : "QMLeftoverStart"].toDouble();
    const auto kept = int64_t(leftover / 1000 * data.quality().rate());
    return End{kept, std::max<int64_t>(*silent - kept - Margin, 0)};
}

Result<> QMTrimSilence::apply(QMTrack &track, const QMSoundSelection &, QMProcessing &task) const {
    const QVariantMap map = settings().toMap();
    const QMSoundData data = track.sound()->data();
    QMTaskSplitter steps(task, 2);
    Result<End> start = endOf(data, map, false, steps);
    steps.startNextTask();
    Result<End> end = endOf(data, map, true, steps);
    if (!start || !end)
        return platform::Error::cancelled();
    // If the whole track is silent, leaves what should remain at both ends.
    const int64_t most = std::max<int64_t>(data.length() - start->kept - end->kept, 0);
    end->cut = std::min(end->cut, most);
    start->cut = std::min(start->cut, most - end->cut);
    if (start->cut + end->cut == 0)
        return {};

    editAsOneStep(track, title(), [&] {
        const auto selected = track.sound()->saveSelection();
        const auto remove = [&](int64_t from, int64_t to) {
            const QMTrackPiece nothing = {.data = QMSoundData(data.quality()), .seams = QMSeams::Hard};
            if (from == to)
                return;
            // This can't fail, because no samples are copied when all channels are removed.
            [[maybe_unused]] const Result<> removed = track.replace({from, to}, nothing, title());
        };
        remove(data.length() - end->cut, data.length());
        remove(0, start->cut);
        track.sound()->restoreSelection(selected);
    });
    return {};
}
