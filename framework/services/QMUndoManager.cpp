/*
 * Gives each content state a number, which undo and redo bring back by wrapping the reverse
 * function, and refuses both while the document is being accessed.
 */
#include "framework/services/QMUndoManager.h"

#include "framework/services/QMAccessController.h"
#include "framework/services/QMErrorPresenter.h"

QMUndoManager::QMUndoManager(std::shared_ptr<QMAccessController> controller) :
    _controller(std::move(controller)) {}

void QMUndoManager::add(Change reverse) {
    // While undo is disabled, the change can't be taken back, so it counts as a lasting one.
    if (!isEnabled())
        return countContentChange();
    Undo::add([this, reverse = std::move(reverse), before = _contentNumber, lasting = _lastingChanges] {
        reverse();
        // Set after reverse(), which may itself call add() for the redo and so take a new number.
        // From 0, a change gives 1; undoing it passes through 2 and ends at 0, and redoing
        // restores 1. After a lasting change in between, the old state can't return, so a fresh
        // number is used.
        _contentNumber = lasting == _lastingChanges ? before : ++_lastContentNumber;
    });
    _contentNumber = ++_lastContentNumber;
}

void QMUndoManager::countContentChange() {
    ++_lastingChanges;
    _contentNumber = ++_lastContentNumber;
}

void QMUndoManager::addForMetadata(Change reverse) { Undo::add(std::move(reverse)); }

bool QMUndoManager::undo() {
    return isAllowed(tr("Undoing is not allowed while there is any work in progress on this document")) &&
           Undo::undo();
}

bool QMUndoManager::redo() {
    return isAllowed(tr("Redoing is not allowed while there is any work in progress on this document")) &&
           Undo::redo();
}

/// Shows the refusal to the user if undo and redo aren't allowed.
bool QMUndoManager::isAllowed(const QString &refusal) const {
    if (!_controller->beingAccessed())
        return true;
    QMErrorPresenter::showMessage(tr("Forbidden operation"), refusal);
    return false;
}

#include "moc_QMUndoManager.cpp"
