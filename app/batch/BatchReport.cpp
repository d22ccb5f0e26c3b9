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

std::vector<BatchReport::Line> BatchReport::lines() const {
    const std::lock_guard lock(_mutex);
    return _lines;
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
