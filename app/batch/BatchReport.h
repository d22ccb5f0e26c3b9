#pragma once

#include <QCoreApplication>
#include <QStringList>
#include <map>
#include <mutex>
#include <vector>

/// The messages of a batch for the user, with a line for each problem. Can be used on any thread.
class BatchReport {
    Q_DECLARE_TR_FUNCTIONS(BatchReport)
public:
    enum Level {
        Note, ///< no problem
        Warning,
        Error
    };
    struct Line {
        Level level;
        QString head; ///< shown in the colour of the level
        QString text;
    };

    void note(const QString &text) { add({Note, {}, text}); }
    void warn(const QString &text) { add({Warning, tr("Warning: "), text}); }
    void fail(const QString &text) { add({Error, tr("Error: "), text}); }
    /// Add a problem with a file. Without a text, the cause is unknown.
    void warnOf(const QString &file, const QString &text);
    void failOf(const QString &file, const QString &text);
    /// Adds sentences about what a new file lacks. Files with the same losses share a line.
    void noteLosses(const QString &file, const QStringList &losses);
    /// Notes that an existing file with the name of a result was moved to the Trash. All such files share a
    /// single line at the end.
    void noteReplaced(const QString &name, const QString &folder);

    std::vector<Line> lines() const;
    Level worst() const; ///< Note means that everything succeeded
    QString plainText() const;

private:
    void add(const Line &line);

    mutable std::mutex _mutex; // guards the following members
    std::vector<Line> _lines;
    std::map<QString, QStringList> _losses; ///< the files for each loss
    int _replacedCount = 0;
    QString _replaced; ///< the message for the last of these files
};
