#pragma once

#include "app/recording/Take.h"

class QMSoundDocument;

/// What a file of a take holds beside its sound: the metadata, and the markers.
QVariantMap tagsOf(const Take &take, QVariantMap metadata);

/// Opens a take as a sound. Where a file holds it already, it counts as saved there; else it has a name only.
std::shared_ptr<QMSoundDocument> openTake(const Take &take, const QString &path, const QString &name,
                                          const QVariantMap &metadata);
