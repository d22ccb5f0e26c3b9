#include "app/window/EditPreview.h"

#include "framework/effects/QMAmplifyEffect.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMConcatenateSources.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using Sources = std::vector<std::shared_ptr<QMAudioSource>>;

static constexpr double FadeSeconds = 0.005;

static int64_t previewLength(const QMSound &sound) {
    constexpr char Key[] = "QMEditPreviewSize";
    const auto &defaults = platform::UserDefaults::standard();
    const double chosen = defaults.number(Key);
    const double seconds = chosen > 0.01 ? chosen : defaults.defaultValue(Key).toDouble();
    return int64_t(seconds * sound.quality().rate());
}

static std::shared_ptr<QMFadingsEffect> faded(const std::shared_ptr<QMAudioSource> &source, int64_t total,
                                              int64_t in, int64_t out) {
    const auto fade = std::make_shared<QMFadingsEffect>();
    fade->setSource(source);
    fade->setTotalLength(total);
    fade->setInLength(in);
    fade->setOutLength(out);
    return fade;
}

std::shared_ptr<QMAudioSource> selectionPreview(const QMTrack &track, bool end) {
    const auto sound = track.sound();
    const QMSoundSelection selection = sound->selection();
    const int64_t length = previewLength(*sound);
    const int64_t start = end ? selection.end() - length : selection.start();
    const QMSoundSelection piece =
        QMSoundSelection(start, end ? selection.end() : start + length).within(sound->length());
    const int64_t fade = std::min(piece.length() / 3, int64_t(sound->quality().rate() * FadeSeconds));
    return faded(QMSoundReader::readSound(sound, piece), piece.length(), fade, fade);
}

std::shared_ptr<QMAudioSource> editPreview(const QMTrack &track, bool withoutSelection) {
    const auto sound = track.sound();
    const QMSoundSelection selection = sound->selection().within(sound->length());
    const int64_t length = previewLength(*sound);
    const int64_t start = std::max<int64_t>(0, selection.start() - length);
    const int64_t end = std::min(sound->length(), selection.end() + length);
    const int64_t before = selection.start() - start, after = end - selection.end();

    Sources pieces;
    if (withoutSelection)
        pieces = {QMSoundReader::readSound(sound, {start, selection.start()}),
                  QMSoundReader::readSound(sound, {selection.end(), end})};
    else
        pieces = {QMSoundReader::readSound(sound, {start, end})};
    const int64_t total = before + after + (withoutSelection ? 0 : selection.length());
    const auto fade = faded(std::make_shared<QMConcatenateSources>(pieces), total, before / 3, after / 3);

    const QVariant volume = track.metadata()->value("volume");
    if (!volume.isValid() || volume.toDouble() >= 0.99999)
        return fade;
    const auto quieter = std::make_shared<QMAmplifyEffect>(volume.toDouble());
    quieter->setSource(fade);
    return quieter;
}
