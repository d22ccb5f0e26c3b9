#pragma once

#include "app/recording/Take.h"

class QMSoundDocument;

/// What a file of a take holds beside its sound: the metadata, and the markers.
QVariantMap tagsOf(const Take &take, QVariantMap metadata);

/// The user has the take in a file: a crash doesn't give it back any more.
void noteSaved(const Take &take);
/// The same, as soon as the document is saved in which it is now.
void noteWhenSaved(const Take &take, QMSoundDocument &document);

/// The user's file of a take, and what it lacks: a save adds that.
struct TakeFile {
    enum Missing { Nothing, Tags, Tracks };
    QString path = {}; ///< empty: there is none
    Missing missing = Nothing;
};

/// Opens a take as a sound, which counts as saved where its file lacks nothing. Without a file it has a name
/// only.
std::shared_ptr<QMSoundDocument> openTake(const Take &take, const TakeFile &file, const QString &name,
                                          const QVariantMap &metadata);
