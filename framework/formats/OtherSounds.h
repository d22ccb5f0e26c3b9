#pragma once

#include <QStringList>
#include <QVariantMap>
#include <vector>

/// Another sound in the same file as the opened one, such as a film's second language.
struct OtherSound {
    int number;       ///< the number among all sounds of the file, beginning with 1
    QString language; ///< a language code
    QString title;
};

/// Stores the other sounds in the metadata, so that the user is told their names before saving to a file that
/// will contain only the opened one.
void noteOtherSounds(QVariantMap &metadata, const std::vector<OtherSound> &sounds);
/// Returns a sentence for the user, or an empty list if there are no other sounds.
QStringList otherSoundsLost(const QVariantMap &metadata);
