#pragma once

#include "app/recording/Take.h"

class QMSoundDocument;

/// Returns the metadata of a take's file, including its markers.
QVariantMap tagsOf(const Take &take, QVariantMap metadata);

/// Notes that the user has the take in a file, so that it isn't recovered after a crash.
void noteSaved(const Take &take);
/// Does the same as soon as the document that contains the take is saved.
void noteWhenSaved(const Take &take, QMSoundDocument &document);

/// The user's file of a take, and the parts that it lacks. Saving the document adds them.
struct TakeFile {
    enum Missing { Nothing, Tags, Tracks };
    QString path = {}; ///< empty if there is no file
    Missing missing = Nothing;
};

/// Opens a take as a sound. It counts as saved if its file lacks nothing. Without a file, it only gets a
/// name.
std::shared_ptr<QMSoundDocument> openTake(const Take &take, const TakeFile &file, const QString &name,
                                          const QVariantMap &metadata);
