#pragma once

namespace platform {

/// A deleter for std::unique_ptr that calls a function of a C library: std::unique_ptr<BIO,
/// FreeWith<BIO_free>>.
template <auto Free> struct FreeWith {
    void operator()(auto *object) const { Free(object); }
};

} // namespace platform
