#pragma once

#include <QtGlobal>

#include <vector>

/// What filters and presets have in common: they can be linked to each other, and pass messages along the
/// links, from an object to its listeners and on to theirs. Messages are named by four characters.
///
/// An object and its links belong to one thread at a time.
class CObject {
public:
    CObject() = default;
    virtual ~CObject();
    Q_DISABLE_COPY_MOVE(CObject)

    /// Counts the owners of an object that was made with new, which has one at first, and answers how many
    /// there are. The last Release deletes it: later, on the main thread. New code uses std::shared_ptr
    /// instead.
    int Retain();
    void Release();

    void InstallListener(CObject *listener);
    void RemoveListener(CObject *listener);

    /// Lets this object process a message and passes it on; links that run in a circle do no harm. Answers
    /// what this object says. The listeners of one that goes away hear 'dobj' from it.
    void *DispatchMessage(quint32 message, CObject *sender, void *data = nullptr);

protected:
    virtual void *ProcessMessage(quint32 message, CObject *sender, void *data);

private:
    void unlink();

    int _owners = 1;
    bool _dispatching = false;
    std::vector<CObject *> _listeners;
    std::vector<CObject *> _talkers; ///< those that this object listens to
};
