#pragma once

#include "platform/events/Threads.h"

#include <QObject>
#include <QString>
#include <deque>
#include <vector>

namespace platform {

/// What can be taken back, and done again. The main thread's.
///
/// A change hands in the closure that reverses it; what is handed in while a step is undone is its redo.
/// Changes between beginGroup and endGroup are one step, and so are those of one event outside any group,
/// where a drag of the mouse, from press to release, counts as one. A step that fails half way changes
/// nothing.
class Undo : public QObject {
    Q_OBJECT
public:
    /// Is done when it returns, and does the same when it is called again in the same state.
    using Change = Job;

    Undo();

    virtual void add(Change reverse);

    /// Names the open step for the menu, as in "Undo Cut". While undoing and redoing, steps keep their names.
    void setName(const QString &name);

    /// Groups may hold groups: the outermost is the step. An empty one leaves none.
    void beginGroup();
    void endGroup();
    /// Closes the open step; what follows is another one, in a group or not.
    void breakGroup();

    /// No: there is nothing to undo, or a group is open. Throws what a change throws, with all as it was
    /// before.
    virtual bool undo();
    virtual bool redo();
    /// Forgets all steps; state() stays.
    void clear();

    bool canUndo() const;
    bool canRedo() const;
    QString undoName() const;
    QString redoName() const;
    bool isUndoing() const { return _activity == Activity::Undoing; }
    bool isRedoing() const { return _activity == Activity::Redoing; }

    /// Changes made while it is off can't be undone.
    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }

    /// How many steps are kept. 0: all.
    void setLevels(int levels);

    /// Equal again when undo and redo lead back to the same state: what a document remembers as it begins to
    /// save.
    qint64 state() const { return _state; }

    bool eventFilter(QObject *receiver, QEvent *event) override;

Q_SIGNALS:
    /// After a change, an undo, a redo, and when the steps were forgotten.
    void changed();

private:
    enum class Activity { None, Undoing, Redoing };

    struct Step {
        QString name;
        std::vector<Change> changes;
        qint64 before = 0; ///< the state to which it leads back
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
    int _groups = 0;         ///< open ones, the event's among them
    bool _inEvent = false;   ///< the event has a group
    bool _mouseDown = false; ///< so its event goes on
    bool _enabled = true;
    Activity _activity = Activity::None;
    int _levels = 0;
    qint64 _state = 0;
    qint64 _lastState = 0;
};

} // namespace platform
