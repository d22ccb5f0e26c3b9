#pragma once

#include <QtGlobal>

#include <vector>

/// The common base of filters and presets. Objects can be linked, and pass messages to their listeners, which
/// pass them on to theirs. Four characters name each message.
///
/// An object and its links may be used by one thread at a time.
class CObject {
public:
    CObject() = default;
    virtual ~CObject();
    Q_DISABLE_COPY_MOVE(CObject)

    /// Change the number of owners of an object that was made with new, which begins with one owner. Retain
    /// returns the new number. The last Release deletes the object: later, on the main thread. New code uses
    /// std::shared_ptr instead.
    int Retain();
    void Release();

    void InstallListener(CObject *listener);
    void RemoveListener(CObject *listener);

    /// Lets this object process a message, and passes it to its listeners; circular links do no harm. Returns
    /// the answer of this object. When an object is destroyed, its listeners get 'dobj' from it.
    void *DispatchMessage(quint32 message, CObject *sender, void *data = nullptr);

protected:
    virtual void *ProcessMessage(quint32 message, CObject *sender, void *data);

private:
    void unlink();

    int _owners = 1;
    bool _dispatching = false;
    std::vector<CObject *> _listeners;
    std::vector<CObject *> _talkers; ///< the objects that this one listens to
};
