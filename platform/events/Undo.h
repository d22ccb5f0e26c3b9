#pragma once

#include "platform/events/Threads.h"

#include <QObject>
#include <QString>
#include <deque>
#include <vector>

namespace platform {

/// The changes that the user can undo and redo. Main thread only.
///
/// Each change adds the function that reverses it; functions that are added while a step is undone are its
/// redo. Changes between beginGroup and endGroup form one step, and so do those of one event outside any
/// group, where a drag of the mouse, from press to release, counts as one event. A step that fails half way
/// changes nothing.
class Undo : public QObject {
    Q_OBJECT
public:
    /// Reverses a change. It must be finished when it returns, and do the same when it is called again in the
    /// same state.
    using Change = Job;

    Undo();

    virtual void add(Change reverse);

    /// Names the open step for the menu, as in "Undo Cut". While undoing and redoing, steps keep their names.
    void setName(const QString &name);

    /// Groups can be nested: the outermost one is the step. An empty group leaves no step.
    void beginGroup();
    void endGroup();
    /// Closes the open step, so that the next change begins another one, even inside a group.
    void breakGroup();

    /// Both return false if there is no such step, or if a group is open. They throw the exception of a
    /// change that fails, after restoring the state before the call.
    virtual bool undo();
    virtual bool redo();
    /// Forgets all steps. state() doesn't change.
    void clear();

    bool canUndo() const;
    bool canRedo() const;
    QString undoName() const;
    QString redoName() const;
    bool isUndoing() const { return _activity == Activity::Undoing; }
    bool isRedoing() const { return _activity == Activity::Redoing; }

    /// Changes made while this is off can't be undone.
    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }

    /// Sets how many steps are kept; 0 keeps all.
    void setLevels(int levels);

    /// Returns a number that is the same again when undo and redo lead back to the same state. A document
    /// stores it when it begins to save.
    qint64 state() const { return _state; }

    bool eventFilter(QObject *receiver, QEvent *event) override;

Q_SIGNALS:
    /// Emitted after a change, an undo or a redo, and when the steps were forgotten.
    void changed();

private:
    enum class Activity { None, Undoing, Redoing };

    struct Step {
        QString name;
        std::vector<Change> changes;
        qint64 before = 0; ///< the state before the step
    };
    using Steps = std::deque<Step>;

    bool isGroupOpen() const { return _groups > int(_inEvent); }
    void beginEvent();
    void endEvent();
    bool takeBack(Steps &from, Steps &to, Activity activity);
    void playBack(Steps &from, Step step);
    void dropOldest();

    Steps _done;
    Steps _undone;
    Step _open;
    int _groups = 0;         ///< number of open groups, including that of the event
    bool _inEvent = false;   ///< a group for the current event is open
    bool _mouseDown = false; ///< the mouse button is pressed, so its event continues
    bool _enabled = true;
    Activity _activity = Activity::None;
    int _levels = 0;
    qint64 _state = 0;
    qint64 _lastState = 0;
};

} // namespace platform
