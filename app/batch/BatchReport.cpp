#include "app/batch/BatchReport.h"

#include <algorithm>

void BatchReport::warnOf(const QString &file, const QString &text) {
    add({Warning, tr("A warning was raised while processing '%1': ").arg(file), text});
}

void BatchReport::failOf(const QString &file, const QString &text) {
    add({Error, tr("An error occurred while processing '%1': ").arg(file),
         text.isEmpty() ? tr("Unspecified error.") : text});
}

void BatchReport::add(const Line &line) {
    const std::lock_guard lock(_mutex);
    _lines.push_back(line);
}

void BatchReport::noteLosses(const QString &file, const QStringList &losses) {
    const std::lock_guard lock(_mutex);
    _losses[losses.join(' ')] += file;
}

/// Returns the first of the names, in quotation marks.
static QString namesOf(QStringList files) {
    constexpr qsizetype Most = 10;
    files.sort(); // they were finished in any order
    return '\'' + files.mid(0, Most).join("', '") + '\'' + (files.size() > Most ? ", ..." : "");
}

void BatchReport::noteReplaced(const QString &name, const QString &folder) {
    const std::lock_guard lock(_mutex);
    ++_replacedCount;
    _replaced = tr("'%1' was already in '%2'. The old file is in the trash.").arg(name, folder);
}

std::vector<BatchReport::Line> BatchReport::lines() const {
    const std::lock_guard lock(_mutex);
    std::vector<Line> lines = _lines;
    for (const auto &[losses, files] : _losses)
        lines.push_back(
            {Warning, tr("Warning: "),
             (files.size() == 1 ? tr("The new file of '%1' lacks something.").arg(files.front())
                                : tr("%n new files lack something: those of %1.", nullptr, int(files.size()))
                                      .arg(namesOf(files))) +
                 ' ' + losses});
    if (_replacedCount > 0)
        lines.push_back({Warning, tr("Warning: "),
                         _replacedCount == 1
                             ? _replaced
                             : tr("%n files were already there. The old ones are in the trash.", nullptr,
                                  _replacedCount)});
    return lines;
}

BatchReport::Level BatchReport::worst() const {
    Level worst = Note;
    for (const Line &line : lines())
        worst = std::max(worst, line.level);
    return worst;
}

QString BatchReport::plainText() const {
    QStringList texts;
    for (const Line &line : lines())
        texts += line.head + line.text;
    return texts.join('\n');
}
