#pragma once

#include <QStringList>
#include <QVariantMap>

class QMBatchProcessor;
class QMSoundFormat;

/// The data for names and tags of a batch's results. Patterns can have these tokens: %name, %title, %track,
/// %artist, %album, %year and %comments, and \1 to \9 for the groups that the filter matched in the file's
/// name.
struct NameSource {
    QString baseName;     ///< without the extension
    QString extension;    ///< of the original file
    QVariantMap metadata; ///< of the original file
    QStringList groups;   ///< begins with the whole match; empty if there is no filter

    /// Replaces the tokens of a pattern. Text that comes from a tag is never taken for a token.
    QString expanded(const QString &pattern) const;
};

/// Returns the name of the result with the format's extension. If the original has the same one, its spelling
/// is kept. The name never contains a path, even if tags do.
QString outputName(const QMBatchProcessor &processor, const NameSource &source, const QMSoundFormat &format);

/// Returns the tags of the result. `metadata` are the original ones that the result's format can keep.
QVariantMap outputMetadata(const QMBatchProcessor &processor, const NameSource &source,
                           const QVariantMap &metadata);
