#pragma once

#include "platform/events/Notifications.h"

#include <mutex>
#include <vector>

/// Keeps notices back while an edit is under way. Any thread.
class QMMessageList {
public:
    QMMessageList() = default;
    ~QMMessageList() { deliverAll(); }
    QMMessageList(const QMMessageList &) = delete;
    QMMessageList &operator=(const QMMessageList &) = delete;

    void bufferMessage(const platform::Notice &message, bool noDuplicate = false);

    /// Posts them, the newest first.
    void deliverAll();

private:
    std::mutex _mutex; ///< guards the messages
    std::vector<platform::Notice> _messages;
};
