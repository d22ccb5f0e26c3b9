#pragma once

#include "platform/events/Threads.h"

#include <QCoreApplication>

/// While an object of this class exists, the menu bar of every window shows that a recording is running. Use
/// it on the main thread.
class RecordingSign {
    Q_DECLARE_TR_FUNCTIONS(RecordingSign)
public:
    /// `show` shows the recording's window. It is called when the user clicks on the sign.
    explicit RecordingSign(const platform::Job &show);
    ~RecordingSign();
    RecordingSign(const RecordingSign &) = delete;
    RecordingSign &operator=(const RecordingSign &) = delete;

private:
    const platform::Job _show;
};
