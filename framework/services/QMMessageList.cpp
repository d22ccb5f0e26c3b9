#include "framework/services/QMMessageList.h"

#include <algorithm>
#include <ranges>

void QMMessageList::bufferMessage(const platform::Notice &message, bool noDuplicate) {
    const std::lock_guard lock(_mutex);
    if (!noDuplicate || std::ranges::find(_messages, message) == _messages.end())
        _messages.push_back(message);
}

void QMMessageList::deliverAll() {
    std::unique_lock lock(_mutex);
    while (!_messages.empty()) {
        const platform::Notice message = std::move(_messages.back());
        _messages.pop_back();
        // Observers may add notices to the list.
        lock.unlock();
        platform::Notifications::post(message.name, message.object, message.details);
        lock.lock();
    }
}
