#include "platform/events/Undo.h"

#include <QCoreApplication>
#include <QEvent>
#include <QScopeGuard>
#include <ranges>

namespace platform {

Undo::Undo() { QCoreApplication::instance()->installEventFilter(this); }

void Undo::add(Change reverse) {
    Q_ASSERT(onMainThread());
    if (!_enabled)
        return;
    if (_groups == 0)
        beginEvent();
    if (_open.changes.empty())
        _open.before = _state;
    _open.changes.push_back(std::move(reverse));
    if (_activity != Activity::None)
        return;
    _state = ++_lastState;
    const Steps noLongerFitting = std::exchange(_undone, {});
    Q_EMIT changed();
}

void Undo::setName(const QString &name) {
    if (!_enabled || _activity != Activity::None)
        return;
    if (_groups == 0)
        beginEvent();
    _open.name = name;
}

void Undo::beginGroup() { ++_groups; }

void Undo::endGroup() {
    Q_ASSERT(_groups > 0);
    if (--_groups == 0)
        breakGroup();
}

void Undo::breakGroup() {
    if (_activity != Activity::None)
        return;
    Step step = std::exchange(_open, {});
    if (step.changes.empty())
        return;
    _done.push_back(std::move(step));
    dropOldest();
}

void Undo::dropOldest() {
    while (_levels > 0 && _done.size() > size_t(_levels)) {
        // Destroyed at the end of this function, when the list is valid again.
        const Step oldest = std::move(_done.front());
        _done.pop_front();
    }
}

void Undo::setLevels(int levels) {
    _levels = levels;
    dropOldest();
}

void Undo::clear() {
    const Steps done = std::exchange(_done, {});
    const Steps undone = std::exchange(_undone, {});
    const Step open = std::exchange(_open, {});
    Q_EMIT changed();
}

bool Undo::undo() { return takeBack(_done, _undone, Activity::Undoing); }

bool Undo::redo() { return takeBack(_undone, _done, Activity::Redoing); }

static void runBackwards(const std::vector<Undo::Change> &changes) {
    for (const Undo::Change &change : changes | std::views::reverse)
        change();
}

bool Undo::takeBack(Steps &from, Steps &to, Activity activity) {
    endEvent();
    if (isGroupOpen() || _activity != Activity::None || from.empty())
        return false;
    Step step = std::move(from.back());
    from.pop_back();
    {
        beginGroup();
        _activity = activity;
        const auto restore = qScopeGuard([this] {
            _activity = Activity::None;
            --_groups;
        });
        try {
            runBackwards(step.changes);
        } catch (...) {
            playBack(from, std::move(step));
            throw;
        }
    }
    Step inverse = std::exchange(_open, {});
    inverse.name = step.name;
    if (!inverse.changes.empty())
        to.push_back(std::move(inverse));
    _state = step.before;
    Q_EMIT changed();
    return true;
}

/// Restores the state before a step that has failed half way.
void Undo::playBack(Steps &from, Step step) {
    const Step half = std::exchange(_open, {});
    try {
        runBackwards(half.changes);
        from.push_back(std::move(step));
    } catch (...) {
        // The present state is part of no step any more.
        reportException();
        _state = ++_lastState;
        clear();
    }
    _open = {};
}

bool Undo::canUndo() const { return !isGroupOpen() && (!_done.empty() || !_open.changes.empty()); }

bool Undo::canRedo() const { return !isGroupOpen() && !_undone.empty(); }

QString Undo::undoName() const {
    if (!_open.changes.empty())
        return _open.name;
    return _done.empty() ? QString() : _done.back().name;
}

QString Undo::redoName() const { return _undone.empty() ? QString() : _undone.back().name; }

void Undo::beginEvent() {
    endEvent();
    _inEvent = true;
    beginGroup();
}

void Undo::endEvent() {
    if (std::exchange(_inEvent, false))
        endGroup();
}

/// While one event is handled, it may send others, which belong to it. Only events that come from the event
/// loop itself begin a new step. Real input is sent to a window first, and from there to its widgets.
bool Undo::eventFilter(QObject *receiver, QEvent *event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (receiver->isWindowType() || !_mouseDown)
            beginEvent();
        _mouseDown = true;
        break;
    case QEvent::MouseButtonRelease:
    // After these events, the release of the button goes elsewhere: to a dialog, or to the target of a drag.
    case QEvent::WindowBlocked:
    case QEvent::DragEnter:
        _mouseDown = false;
        break;
    case QEvent::Shortcut:
        _mouseDown = false;
        endEvent();
        break;
    case QEvent::KeyPress:
    case QEvent::Wheel:
    case QEvent::Drop:
        if (receiver->isWindowType() && !_mouseDown)
            endEvent();
        break;
    case QEvent::Timer:
    case QEvent::SockAct:
    case QEvent::MetaCall:
        if (!_mouseDown)
            endEvent();
        break;
    default:
        break;
    }
    return false;
}

} // namespace platform

#include "moc_Undo.cpp"
