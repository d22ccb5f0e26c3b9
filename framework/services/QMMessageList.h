#pragma once

#include "platform/events/Notifications.h"

#include <mutex>
#include <vector>

/// Collects notices during an edit, and posts them afterwards. Thread-safe.
class QMMessageList {
public:
    QMMessageList() = default;
    ~QMMessageList() { deliverAll(); }
    QMMessageList(const QMMessageList &) = delete;
    QMMessageList &operator=(const QMMessageList &) = delete;

    void bufferMessage(const platform::Notice &message, bool noDuplicate = false);

    /// Posts all notices, the newest first.
    void deliverAll();

private:
    std::mutex _mutex; ///< guards _messages
    std::vector<platform::Notice> _messages;
};
