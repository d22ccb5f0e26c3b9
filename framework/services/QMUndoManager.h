#pragma once

#include "platform/events/Undo.h"

#include <memory>

class QMAccessController;

/// The undo manager of a document. While a task works on the document, undo and redo are refused, with a
/// message for the user.
class QMUndoManager : public platform::Undo {
    Q_OBJECT
public:
    explicit QMUndoManager(std::shared_ptr<QMAccessController> controller);

    void add(Change reverse) override;
    /// Adds a change that affects only markers or metadata.
    void addForMetadata(Change reverse);

    /// Returns a number that is different for each state of everything else in the document. Undo and redo
    /// restore the number together with the state. If it is the same as when a file was written, the file can
    /// be saved without writing the samples again.
    int64_t contentNumber() const { return _contentNumber; }
    /// Counts a change that can't be undone. No earlier number comes back after it.
    void countContentChange();

    bool undo() override;
    bool redo() override;

private:
    bool isAllowed(const QString &refusal) const;

    const std::shared_ptr<QMAccessController> _controller;
    int64_t _contentNumber = 0, _lastContentNumber = 0;
    int64_t _lastingChanges = 0; ///< the number of changes that can't be undone
};
