#pragma once

#include <QCoreApplication>
#include <QStringList>
#include <map>
#include <mutex>
#include <vector>

/// What the user should know of a batch: a line for each thing that went wrong. Any thread adds to it.
class BatchReport {
    Q_DECLARE_TR_FUNCTIONS(BatchReport)
public:
    enum Level {
        Note, ///< all went well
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
    /// What happened to a file. Without a text nobody knows more.
    void warnOf(const QString &file, const QString &text);
    void failOf(const QString &file, const QString &text);
    /// What the new file lacks, in sentences. Files that lack the same have one line.
    void noteLosses(const QString &file, const QStringList &losses);
    /// What had the name of a result in that folder is in the trash now. However often that happens, it is
    /// one line, behind all others.
    void noteReplaced(const QString &name, const QString &folder);

    std::vector<Line> lines() const;
    Level worst() const; ///< Note: a full success
    QString plainText() const;

private:
    void add(const Line &line);

    mutable std::mutex _mutex; // guards the lines
    std::vector<Line> _lines;
    std::map<QString, QStringList> _losses; ///< with the files that have them
    int _replacedCount = 0;
    QString _replaced; ///< says it of the last one
};
