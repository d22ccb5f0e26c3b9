#pragma once

#include <QStringList>
#include <memory>
#include <mutex>
#include <vector>

class QMSoundFormat;

/// All kinds of sound files that the editor knows. Features and codec bundles add theirs when they are
/// loaded; any thread may ask.
class QMSoundFormatManager {
public:
    using Format = std::shared_ptr<const QMSoundFormat>; ///< null: there is none
    using Formats = std::vector<Format>;

    static QMSoundFormatManager &sharedInstance();

    void addFormat(const Format &format);
    void removeFormat(const Format &format);

    Formats allFormats() const; ///< in the order in which they were added
    /// The native format first, then by the names that the user sees.
    Formats allReadableFormats() const;
    Formats allWritableFormats() const;
    /// Of the files that can be opened.
    QStringList allReadableExtensions() const;

    Format formatForName(const QString &name) const;
    Format formatForExtension(const QString &extension) const;
    /// Who opens that file: the format that recognises it, and of several the one with that extension; else
    /// by its type or extension, else by the letters that it begins with. Nobody opens what is no file, such
    /// as a pipe.
    Format formatForFile(const QString &path) const;
    /// The one that the user saved in last ("QMDefaultFormat").
    Format defaultFormat() const;

private:
    mutable std::mutex _mutex; // guards the list
    Formats _formats;
};
