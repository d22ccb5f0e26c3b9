#pragma once

#include <QString>
#include <memory>

namespace platform {

/// Shows a notice outside our windows. Like all here it never waits, and does nothing where no desktop
/// listens.
void notifyUser(const QString &title, const QString &text);

/// The machine doesn't fall asleep by itself while one of these lives.
class KeepAwake {
public:
    /// The reason is for the user, who may ask the desktop what keeps it awake.
    explicit KeepAwake(const QString &reason);
    ~KeepAwake();
    KeepAwake(const KeepAwake &) = delete;
    KeepAwake &operator=(const KeepAwake &) = delete;

private:
    struct Request;
    std::shared_ptr<Request> _request;
};

} // namespace platform
