#include "platform/desktop/Mnemonics.h"

#include <QKeySequence>
#include <QMenu>

namespace platform {

enum class Letters { First, OfWords, All };

/// Puts the mark before the first free letter. A key may follow the title: "Delete\tDel".
static void mark(QString &title, QString &taken, Letters letters) {
    const qsizetype end = title.indexOf('\t') < 0 ? title.size() : title.indexOf('\t');
    for (qsizetype i = 0; i < end; ++i) {
        const QChar letter = title[i].toUpper();
        const bool isFirst = i == 0 || (letters != Letters::First && !title[i - 1].isLetterOrNumber());
        if (!letter.isLetterOrNumber() || taken.contains(letter) || (letters != Letters::All && !isFirst))
            continue;
        taken += letter;
        title.insert(i, '&');
        return;
    }
}

QStringList withMnemonics(QStringList titles) {
    const auto isMarked = [](const QString &title) { return !QKeySequence::mnemonic(title).isEmpty(); };
    QString taken;
    for (const QString &title : titles)
        if (isMarked(title))
            taken += QKeySequence::mnemonic(title).toString().back().toUpper();
    for (const Letters letters : {Letters::First, Letters::OfWords, Letters::All})
        for (QString &title : titles)
            if (!isMarked(title))
                mark(title, taken, letters);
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
