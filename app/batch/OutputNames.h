#pragma once

#include <QStringList>
#include <QVariantMap>

class QMBatchProcessor;
class QMSoundFormat;

/// What names and tags of a batch's results are made of. Patterns hold tokens: %name, %title, %track,
/// %artist, %album, %year and %comments, and \1 to \9 for the groups of the expression that its name matches.
struct NameSource {
    QString baseName;     ///< of the file, without its extension
    QString extension;    ///< its own
    QVariantMap metadata; ///< its own
    QStringList groups;   ///< the first is the whole match; empty: there was none

    /// In one go: what comes from a tag is never taken for a token.
    QString expanded(const QString &pattern) const;
};

/// With the format's extension, in the file's own spelling if it has the same. Never more than one name,
/// whatever the tags hold.
QString outputName(const QMBatchProcessor &processor, const NameSource &source, const QMSoundFormat &format);

/// The tags of the result. The metadata are the file's own, as far as the result's format keeps them.
QVariantMap outputMetadata(const QMBatchProcessor &processor, const NameSource &source,
                           const QVariantMap &metadata);
