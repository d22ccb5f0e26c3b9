#pragma once

#include <QEventLoopLocker>
#include <QObject>
#include <QStringList>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class Document;

/// The open documents, and how files become documents. The main thread's.
class Documents : public QObject {
    Q_OBJECT
public:
    static Documents &shared();

    /// One without a file or name becomes "Untitled", or what its kind is called while it has none.
    void add(const std::shared_ptr<Document> &document, const QString &untitled = tr("Untitled"));
    void remove(const std::shared_ptr<Document> &document); ///< by the document, when it closes
    const std::vector<std::shared_ptr<Document>> &all() const { return _documents; }
    /// The one whose window the user works in. Null: there is none.
    std::shared_ptr<Document> current() const;

    /// A feature that has documents says which files are its own: for others its function answers null. What
    /// it answers may still be reading. The first feature that knows a file has it.
    using Opener = std::function<std::shared_ptr<Document>(const QString &path)>;
    /// The window in which the user chooses files lists those with that extension, too.
    void addOpener(const Opener &opener, const QString &extension = {});
    const QStringList &extensions() const { return _extensions; } ///< without those of sounds

    /// What the user gets who wants a new document. Until a feature sets it there is no such thing.
    using Maker = std::function<void()>;
    void setMaker(const Maker &maker) { _maker = maker; }
    const Maker &maker() const { return _maker; }

    /// Files, and folders with all the files in them that somebody knows. One that is open already comes to
    /// the front. Folders are searched in the background, and the user is told what can't be opened.
    void open(const QStringList &paths);

    /// Closes new documents that nobody has begun to work with, since the user wanted something else.
    void closeUntouched();
    /// Asks every document, and closes them all unless one is to stay open.
    void closeAll(const std::function<void(bool)> &closed);

Q_SIGNALS:
    void changed();
    void currentChanged();

private:
    struct Opening;
    struct Leaving;

    Documents();
    void openNext(const std::shared_ptr<Opening> &opening);
    bool openFile(const QString &path);
    void askNext(const std::shared_ptr<Leaving> &leaving);
    void followCurrent();

    std::vector<std::shared_ptr<Document>> _documents;
    std::weak_ptr<Document> _current; ///< when currentChanged was last emitted
    /// Without windows the editor would end while documents are still being read.
    std::optional<QEventLoopLocker> _running;
    std::vector<Opener> _openers;
    QStringList _extensions;
    Maker _maker;
};
