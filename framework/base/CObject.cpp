/*
 * Keeps the links between objects in two mirrored lists, so that either end can undo them, and
 * sends messages along them. The last Release cuts the links at once and leaves only the deletion
 * for later. The destructor cuts them too, for objects that are destroyed without Release.
 */
#include "framework/base/CObject.h"

#include "platform/base/FourChars.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"

#include <algorithm>

using platform::fourChars;

namespace {

constexpr quint32 GoesAway = fourChars("dobj");

bool contains(const std::vector<CObject *> &objects, const CObject *object) {
    return std::find(objects.begin(), objects.end(), object) != objects.end();
}

} // namespace

CObject::~CObject() { unlink(); }

int CObject::Retain() { return _owners > 0 ? ++_owners : 0; }

void CObject::Release() {
    Q_ASSERT_X(_owners > 0, "CObject", "has no owner left");
    if (_owners == 0) {
        qCInfo(platform::logger) << "Releasing a released object !!!";
        return;
    }
    if (--_owners > 0)
        return;
    unlink();
    platform::inMainAfter(0, [this] { delete this; });
}

void CObject::InstallListener(CObject *listener) {
    if (!listener || contains(_listeners, listener))
        return;
    _listeners.push_back(listener);
    listener->_talkers.push_back(this);
}

void CObject::RemoveListener(CObject *listener) {
    if (std::erase(_listeners, listener))
        std::erase(listener->_talkers, this);
}

void *CObject::DispatchMessage(quint32 message, CObject *sender, void *data) {
    // The flag ends circular links: if A and B listen to each other, the second call for A returns
    // null at once. A released object that waits for its deletion doesn't take part either.
    if (_dispatching || _owners == 0)
        return nullptr;
    _dispatching = true;
    void *answer = ProcessMessage(message, sender, data);
    // The loop needs a copy, because a listener may install or remove others while it handles the
    // message.
    const std::vector<CObject *> listeners = _listeners;
    for (CObject *listener : listeners) {
        if (contains(_listeners, listener)) // the message may have removed the listener
            listener->DispatchMessage(message, sender, data);
    }
    _dispatching = false;
    return answer;
}

void *CObject::ProcessMessage(quint32, CObject *, void *) { return nullptr; }

void CObject::unlink() {
    while (!_talkers.empty())
        _talkers.back()->RemoveListener(this);
    while (!_listeners.empty()) {
        CObject *listener = _listeners.front();
        RemoveListener(listener);
        listener->DispatchMessage(GoesAway, this);
    }
}
