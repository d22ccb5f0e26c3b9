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

    /// Grows with every change of anything else, be it undone or one that can't be: a file that was written
    /// at the same number can be saved without writing the samples again.
    int64_t contentChanges() const { return _contentChanges; }
    /// For one that is not added.
    void countContentChange() { ++_contentChanges; }

    bool undo() override;
    bool redo() override;

private:
    bool isAllowed(const QString &refusal) const;

    const std::shared_ptr<QMAccessController> _controller;
    int64_t _contentChanges = 0;
};
