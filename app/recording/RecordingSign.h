#pragma once

#include "platform/events/Threads.h"

#include <QCoreApplication>

/// While one lives, the menu bar of every window says that something is recorded. The main thread's.
class RecordingSign {
    Q_DECLARE_TR_FUNCTIONS(RecordingSign)
public:
    /// Shows the recording to the user, who has clicked on it.
    explicit RecordingSign(const platform::Job &show);
    ~RecordingSign();
    RecordingSign(const RecordingSign &) = delete;
    RecordingSign &operator=(const RecordingSign &) = delete;

private:
    const platform::Job _show;
};
