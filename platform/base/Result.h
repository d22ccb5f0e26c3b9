#pragma once

#include <QString>
#include <tl/expected.hpp>

namespace platform {

/// What went wrong: domain and code for programs, the text for the user.
struct Error {
    QString domain;
    int code = 0;
    QString text;
    bool operator==(const Error &) const = default;
};

/// A value, or the error that took its place. Dropping one unread does not compile:
///     if (!file) return file.error();
template <class T = void> class [[nodiscard, gnu::warn_unused]] Result : public tl::expected<T, Error> {
public:
    using tl::expected<T, Error>::expected;
    Result(Error error) : tl::expected<T, Error>(tl::unexpect, std::move(error)) {}
};

} // namespace platform
