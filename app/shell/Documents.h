#pragma once

#include <QObject>
#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class Document;

/// The open documents, and how files become documents. The main thread's.
class Documents : public QObject {
    Q_OBJECT
public:
    static Documents &shared();

    void add(const std::shared_ptr<Document> &document);
    void remove(const std::shared_ptr<Document> &document); ///< by the document, when it closes
    const std::vector<std::shared_ptr<Document>> &all() const { return _documents; }
    /// The one whose window the user works in. Null: there is none.
    std::shared_ptr<Document> current() const;

    /// A feature that has documents says which files are its own: for others its function answers null. What
    /// it answers may still be reading. The first feature that knows a file has it.
    using Opener = std::function<std::shared_ptr<Document>(const QString &path)>;
    void addOpener(const Opener &opener);

    /// Files, and folders with all the files in them that somebody knows. One that is open already comes to
    /// the front.
    void open(const QStringList &paths);

    /// Asks every document, and stops at the first that stays open.
    void closeAll(const std::function<void(bool)> &closed);

Q_SIGNALS:
    void changed();
    void currentChanged();

private:
    std::vector<std::shared_ptr<Document>> _documents;
    std::vector<Opener> _openers;
};
