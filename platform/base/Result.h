#pragma once

#include <QString>
#include <tl/expected.hpp>

namespace platform {

/// What went wrong: domain and code for programs, the text for the user.
struct Error {
    QString domain;
    int code = 0;
    QString text;

    /// What ends work that the user cancelled: an error for callers, nothing to tell the user.
    static Error cancelled() { return {"QMVelmoraError", Cancelled, {}}; }
    bool isCancelled() const { return code == Cancelled && domain == "QMVelmoraError"; }

    bool operator==(const Error &) const = default;

private:
    static constexpr int Cancelled = -128;
};

/// A value, or the error that took its place. Dropping one unread does not compile:
///     if (!file) return file.error();
template <class T = void> class [[nodiscard, gnu::warn_unused]] Result : public tl::expected<T, Error> {
public:
    using tl::expected<T, Error>::expected;
    Result(Error error) : tl::expected<T, Error>(tl::unexpect, std::move(error)) {}
};

} // namespace platform
