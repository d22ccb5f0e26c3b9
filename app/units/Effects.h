#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMEffectUnit;
class QMProcessing;
class QMSoundSelection;
class QMTrack;

using Effects = std::vector<std::shared_ptr<QMEffectUnit>>;

/// Returns the identifier of an effect in recorded actions and presets: "Delay-QM-Maker".
QString identifierOf(const QString &name, const QString &maker);
std::pair<QString, QString> namesOf(const QString &identifier);

/// Returns the entry for an effect in presets of racks: {"identifier": "Delay-QM-Maker", "settings": …}.
QVariantMap entryOf(const QMEffectUnit &effect);
/// Returns the effect of an entry. If it isn't installed, a substitute keeps its place.
std::shared_ptr<QMEffectUnit> effectFor(const QVariantMap &entry);

/// Returns the message for effects that aren't installed.
QString notLoaded(const QString &names);

/// Applies effects to the selection, one after the other, as one undo step with this name. Does nothing
/// unless all of them are installed and can process the sound.
platform::Result<> applyEffects(const Effects &effects, const QString &name, QMTrack &track,
                                const QMSoundSelection &selected, QMProcessing &task);
