#pragma once

#include "tests/driver/Dialogs.h"

#include <memory>

class Document;
class QMSoundDocument;
class QMTrack;

/// Carries out a line in the editor, in the same way as its menus, keys and panels, and waits for the work
/// that this starts. Lines contains all that it can do.
class Driver {
public:
    Driver();

    /// Returns "ok", "ok VALUE" or "error TEXT". Additional lines before it begin with a blank.
    QString answer(const QString &line);
    int errors() const { return _errors; }

    /// Returns the document to which lines apply: the chosen one, until it is closed, or null if none is
    /// open.
    const std::shared_ptr<Document> &chosen() const { return _document; }
    void choose(const std::shared_ptr<Document> &document);

    Document &anyDocument() const;     ///< refuses the line if there is none
    QMSoundDocument &document() const; ///< also refuses it if the document isn't a sound
    QMTrack &track() const;            ///< the current track, or refuses the line

    /// Waits until no work is left and no dialog is open. For lines that need the result of an action.
    void waitForWork();
    Dialogs &dialogs() { return _dialogs; }
    qint64 milliseconds() const { return _milliseconds; } ///< the duration of the last line

private:
    QString carryOut(const QString &line);
    void followDocuments();

    std::shared_ptr<Document> _document;
    Dialogs _dialogs;
    qint64 _milliseconds = 0;
    int _errors = 0;
};
