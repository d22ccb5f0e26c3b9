#pragma once

#include <QStringList>
#include <QVariantMap>
#include <vector>

/// A sound that lies beside the one that is opened, such as a film's second language.
struct OtherSound {
    int number;       ///< among all sounds of the file, from 1 on
    QString language; ///< as its code
    QString title;
};

/// Has the user told by name which sounds will be missing where a file gets none but the opened one.
void noteOtherSounds(QVariantMap &metadata, const std::vector<OtherSound> &sounds);
/// Returns the sentence for the user. Nothing: there are no others.
QStringList otherSoundsLost(const QVariantMap &metadata);
