#pragma once

#include <QString>
#include <memory>

namespace platform {

class Completion;

/// Shows a notification of the desktop. Like everything in this header it never waits, and does nothing if no
/// desktop answers.
void notifyUser(const QString &title, const QString &text);

/// Delays what this header tells the desktop from now on, until the completion has finished.
void holdBack(const Completion &completion);

/// Prevents the desktop from doing something while this object exists. The desktop may show the reason to the
/// user.
class Inhibitor {
public:
    Inhibitor(const Inhibitor &) = delete;
    Inhibitor &operator=(const Inhibitor &) = delete;

protected:
    enum class Of { Sleep, LogOut, Blanking };
    Inhibitor(Of what, const QString &reason);
    ~Inhibitor();

private:
    struct Request;
    std::shared_ptr<Request> _request;
};

/// Prevents the machine from going to sleep by itself.
struct KeepAwake : Inhibitor {
    explicit KeepAwake(const QString &reason) : Inhibitor(Of::Sleep, reason) {}
};

/// Keeps the screen on while the user is inactive.
struct KeepScreenOn : Inhibitor {
    explicit KeepScreenOn(const QString &reason) : Inhibitor(Of::Blanking, reason) {}
};

/// Makes the desktop ask the user before it ends the session.
struct KeepLoggedIn : Inhibitor {
    explicit KeepLoggedIn(const QString &reason) : Inhibitor(Of::LogOut, reason) {}
};

} // namespace platform
