#pragma once

#include "tests/driver/Dialogs.h"

#include <memory>

class Document;
class QMSoundDocument;
class QMTrack;

/// Does what a line says in the editor, by the roads that its menus, keys and panels take, and waits for the
/// work that this starts. What it can do is in Lines.
class Driver {
public:
    Driver();

    /// "ok", "ok VALUE" or "error TEXT". Lines in front of that begin with a blank.
    QString answer(const QString &line);
    int errors() const { return _errors; }

    /// The document that lines are about: the one chosen, until it closes. Null: none is open.
    const std::shared_ptr<Document> &chosen() const { return _document; }
    void choose(const std::shared_ptr<Document> &document);

    Document &anyDocument() const;     ///< refuses the line where there is none
    QMSoundDocument &document() const; ///< the same where it is no sound
    QMTrack &track() const;            ///< the current one; the same

    /// Until nothing is left to do, and no dialog open. For lines that want to see what came of something.
    void waitForWork();
    Dialogs &dialogs() { return _dialogs; }
    qint64 milliseconds() const { return _milliseconds; } ///< that the last line took

private:
    QString carryOut(const QString &line);
    void followDocuments();

    std::shared_ptr<Document> _document;
    Dialogs _dialogs;
    qint64 _milliseconds = 0;
    int _errors = 0;
};
