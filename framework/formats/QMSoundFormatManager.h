#pragma once

#include <QStringList>
#include <memory>
#include <mutex>
#include <vector>

class QMSoundFormat;

/// All formats of sound files. Features and codec bundles add theirs when they are loaded. Thread-safe.
class QMSoundFormatManager {
public:
    using Format = std::shared_ptr<const QMSoundFormat>; ///< null if there is none
    using Formats = std::vector<Format>;

    static QMSoundFormatManager &sharedInstance();

    void addFormat(const Format &format);
    void removeFormat(const Format &format);

    Formats allFormats() const; ///< returns them in the order in which they were added
    /// Both return the native format first, and the others sorted by the names that the user sees.
    Formats allReadableFormats() const;
    Formats allWritableFormats() const;
    /// Returns the endings of all files that can be opened.
    QStringList allReadableExtensions() const;

    Format formatForName(const QString &name) const;
    Format formatForExtension(const QString &extension) const;
    /// Returns a name without its extension, if that is one of a format. In "Talk with Dr. Smith", all is
    /// name.
    QString withoutExtension(const QString &name) const;
    /// Returns the format that opens a file: the one that recognises its content, with a matching ending if
    /// there are several, or else the one for its type or ending, or else the one for its first four letters.
    /// Returns null for pipes and everything else that isn't a file.
    Format formatForFile(const QString &path) const;
    /// Returns the format in which the user saved last ("QMDefaultFormat").
    Format defaultFormat() const;

private:
    mutable std::mutex _mutex; // guards _formats
    Formats _formats;
};
