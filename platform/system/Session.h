#pragma once

#include <QString>
#include <memory>

namespace platform {

/// Shows a notice outside our windows. Like all here it never waits, and does nothing where no desktop
/// listens.
void notifyUser(const QString &title, const QString &text);

/// Keeps the desktop from something while it lives. The reason is for the user, whom the desktop may tell.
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

/// The machine doesn't fall asleep by itself.
struct KeepAwake : Inhibitor {
    explicit KeepAwake(const QString &reason) : Inhibitor(Of::Sleep, reason) {}
};

/// The screen stays on, although nobody touches anything.
struct KeepScreenOn : Inhibitor {
    explicit KeepScreenOn(const QString &reason) : Inhibitor(Of::Blanking, reason) {}
};

/// The desktop asks the user before it ends the session.
struct KeepLoggedIn : Inhibitor {
    explicit KeepLoggedIn(const QString &reason) : Inhibitor(Of::LogOut, reason) {}
};

} // namespace platform
