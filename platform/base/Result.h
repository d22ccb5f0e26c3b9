#pragma once

#include <QString>
#include <tl/expected.hpp>

namespace platform {

/// A failure: domain and code for programs, the text for the user.
struct Error {
    QString domain;
    int code = 0;
    QString text;

    /// Returns the error of work that the user cancelled. It is passed on like any error, but not shown to
    /// the user.
    static Error cancelled() { return {"QMVelmoraError", Cancelled, {}}; }
    bool isCancelled() const { return code == Cancelled && domain == "QMVelmoraError"; }

    bool operator==(const Error &) const = default;

private:
    static constexpr int Cancelled = -128;
};

/// A value, or the error that prevented it. Ignoring a returned result doesn't compile:
///     if (!file) return file.error();
template <class T = void> class [[nodiscard, gnu::warn_unused]] Result : public tl::expected<T, Error> {
public:
    using tl::expected<T, Error>::expected;
    Result(Error error) : tl::expected<T, Error>(tl::unexpect, std::move(error)) {}
};

} // namespace platform
