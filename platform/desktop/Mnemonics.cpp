#include "platform/desktop/Mnemonics.h"

#include <QKeySequence>
#include <QMenu>
#include <QSet>
#include <algorithm>

namespace platform {

QStringList withMnemonics(QStringList titles) {
    const auto letterOf = [](const QString &title) {
        const QString key = QKeySequence::mnemonic(title).toString();
        return key.isEmpty() ? QChar() : key.back().toUpper();
    };
    QSet<QChar> taken;
    for (const QString &title : titles)
        taken += letterOf(title);
    // First letters come first, then those that begin a word, and at last any free one.
    for (const int pass : {0, 1, 2})
        for (QString &title : titles) {
            const qsizetype end = pass == 0 ? 1 : title.section('\t', 0, 0).size();
            for (qsizetype i = 0; i < std::min(end, title.size()) && letterOf(title).isNull(); ++i)
                if (title[i].isLetterOrNumber() && !taken.contains(title[i].toUpper()) &&
                    (pass == 2 || i == 0 || !title[i - 1].isLetterOrNumber())) {
                    taken += title[i].toUpper();
                    title.insert(i, '&');
                }
        }
    return titles;
}

void addMnemonics(const QMenu &menu) {
    QList<QAction *> entries = menu.actions();
    entries.removeIf([](const QAction *entry) { return entry->isSeparator() || !entry->isVisible(); });
    QStringList titles;
    for (const QAction *entry : entries)
        titles += entry->text();
    titles = withMnemonics(titles);
    for (qsizetype i = 0; i < entries.size(); ++i)
        entries[i]->setText(titles[i]);
}

} // namespace platform
