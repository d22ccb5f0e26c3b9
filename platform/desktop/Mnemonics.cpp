#include "platform/desktop/Mnemonics.h"

#include <QKeySequence>
#include <QMap>
#include <QMenu>
#include <algorithm>

namespace platform {

namespace {

/// The letters that a title may get: its first one, those at the beginning of words, any free one, or one
/// that another title has.
enum class Letters { First, OfWords, Free, All };

/// Assigns letters to titles.
class Letting {
public:
    explicit Letting(const QStringList &titles) : _titles(titles) {
        for (const QString &title : titles)
            if (const QString key = QKeySequence::mnemonic(title).toString(); !key.isEmpty())
                _owners[key.back().toUpper()] = Fixed;
    }

    /// If all letters of a title are taken, it gets one whose owner can use another letter.
    bool give(qsizetype title, Letters letters, QString &tried) {
        for (const qsizetype place : places(_titles[title], letters)) {
            const QChar letter = _titles[title][place].toUpper();
            if (tried.contains(letter))
                continue;
            tried += letter;
            const qsizetype owner = _owners.value(letter, Nobody);
            if (owner == Fixed ||
                (owner != Nobody && (letters != Letters::All || !give(owner, letters, tried))))
                continue;
            _owners[letter] = title;
            return true;
        }
        return false;
    }

    QStringList marked() const {
        QStringList titles = _titles;
        for (auto [letter, title] : _owners.asKeyValueRange())
            if (title != Fixed)
                titles[title].insert(placeOf(letter, _titles[title]), '&');
        return titles;
    }

private:
    static constexpr qsizetype Nobody = -1, Fixed = -2;

    /// Returns the positions of suitable letters. A key may follow the title: "Delete\tDel".
    static QList<qsizetype> places(const QString &title, Letters letters) {
        const qsizetype end = title.indexOf('\t') < 0 ? title.size() : title.indexOf('\t');
        QList<qsizetype> places;
        for (qsizetype i = 0; i < (letters == Letters::First ? std::min<qsizetype>(end, 1) : end); ++i)
            if (title[i].isLetterOrNumber() &&
                (letters >= Letters::Free || i == 0 || !title[i - 1].isLetterOrNumber()))
                places += i;
        return places;
    }

    static qsizetype placeOf(QChar letter, const QString &title) {
        for (const Letters letters : {Letters::OfWords, Letters::All})
            for (const qsizetype place : places(title, letters))
                if (title[place].toUpper() == letter)
                    return place;
        return 0;
    }

    const QStringList _titles;
    QMap<QChar, qsizetype> _owners;
};

} // namespace

QStringList withMnemonics(const QStringList &titles) {
    Letting letting(titles);
    QList<qsizetype> without;
    for (qsizetype i = 0; i < titles.size(); ++i)
        if (QKeySequence::mnemonic(titles[i]).isEmpty())
            without += i;
    for (const Letters letters : {Letters::First, Letters::OfWords, Letters::Free, Letters::All})
        without.removeIf([&](qsizetype title) {
            QString tried;
            return letting.give(title, letters, tried);
        });
    return letting.marked();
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
