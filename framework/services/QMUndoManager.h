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

    /// Whether nothing else has changed since the document was saved, which says so here: then it can be
    /// saved without writing the samples again.
    bool onlyMetadata() const { return _onlyMetadata; }
    void setOnlyMetadata(bool only) { _onlyMetadata = only; }

    bool undo() override;
    bool redo() override;

private:
    bool isAllowed(const QString &refusal) const;

    const std::shared_ptr<QMAccessController> _controller;
    bool _onlyMetadata = true;
};
