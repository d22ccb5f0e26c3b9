#pragma once

#include <QEventLoopLocker>
#include <QObject>
#include <QStringList>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class Document;

/// The open documents, and the ways to open files. Use it on the main thread.
class Documents : public QObject {
    Q_OBJECT
public:
    static Documents &shared();

    /// Adds a document. If it has neither a file nor a name, it gets the `untitled` one, with a number if
    /// necessary.
    void add(const std::shared_ptr<Document> &document, const QString &untitled = tr("Untitled"));
    void remove(const std::shared_ptr<Document> &document); ///< called by the document when it closes
    const std::vector<std::shared_ptr<Document>> &all() const { return _documents; }
    /// Returns the document whose window the user works in, or null.
    std::shared_ptr<Document> current() const;

    /// Opens a file as a document, which may still be reading it, or returns null if the feature doesn't know
    /// such files. Each feature with documents adds an opener. The first one that knows a file opens it.
    using Opener = std::function<std::shared_ptr<Document>(const QString &path)>;
    /// The dialog for opening files also lists those with this extension.
    void addOpener(const Opener &opener, const QString &extension = {});
    const QStringList &extensions() const { return _extensions; } ///< without the extensions of sound files

    /// Opens a new document. Until a feature sets it, there are no new documents.
    using Maker = std::function<void()>;
    void setMaker(const Maker &maker) { _maker = maker; }
    const Maker &maker() const { return _maker; }

    /// Opens files, and all files in folders that some feature knows. A document that is already open comes
    /// to the front. Folders are searched in the background. Tells the user which files can't be opened.
    void open(const QStringList &paths);

    /// Closes new documents that nobody has begun to work with, because the user has opened something else.
    void closeUntouched();
    /// Asks about each document, and closes all of them unless the user wants to keep one open.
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
    std::weak_ptr<Document> _current; ///< the current document when currentChanged was last emitted
    /// Keeps the editor running while documents without a window are still being read.
    std::optional<QEventLoopLocker> _running;
    std::vector<Opener> _openers;
    QStringList _extensions;
    Maker _maker;
};
