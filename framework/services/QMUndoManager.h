#pragma once

#include "platform/events/Undo.h"

#include <memory>

class QMAccessController;

/// A document's undo. Nothing is undone or redone while a task works on the document: the user is told so.
class QMUndoManager : public platform::Undo {
    Q_OBJECT
public:
    explicit QMUndoManager(std::shared_ptr<QMAccessController> controller);

    void add(Change reverse) override;
    /// For a change of markers or metadata alone.
    void addForMetadata(Change reverse);

    /// Another one for each state of anything else. Undo and redo lead back to the number of the state
    /// before: a file that was written at the same number can be saved without writing the samples again.
    int64_t contentNumber() const { return _contentNumber; }
    /// For a change that is not added. No state before it comes back as a whole.
    void countContentChange();

    bool undo() override;
    bool redo() override;

private:
    bool isAllowed(const QString &refusal) const;

    const std::shared_ptr<QMAccessController> _controller;
    int64_t _contentNumber = 0, _lastContentNumber = 0;
    int64_t _lastingChanges = 0; ///< that undo leaves as they are
};
