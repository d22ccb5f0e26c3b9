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

/// How recorded actions and presets name an effect: "Delay-QM-Maker".
QString identifierOf(const QString &name, const QString &maker);
std::pair<QString, QString> namesOf(const QString &identifier);

/// How presets of racks keep an effect: {"identifier": "Delay-QM-Maker", "settings": …}.
QVariantMap entryOf(const QMEffectUnit &effect);
/// One that isn't installed keeps its place.
std::shared_ptr<QMEffectUnit> effectFor(const QVariantMap &entry);

/// What the user reads of effects that aren't installed.
QString notLoaded(const QString &names);

/// Sends what is selected through effects, one after the other, as one undo step with this name. Does nothing
/// unless all of them are there and can work on it.
platform::Result<> applyEffects(const Effects &effects, const QString &name, QMTrack &track,
                                const QMSoundSelection &selected, QMProcessing &task);
