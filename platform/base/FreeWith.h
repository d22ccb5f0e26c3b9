#pragma once

namespace platform {

/// Has a std::unique_ptr give back what a C library made: std::unique_ptr<BIO, FreeWith<BIO_free>>.
template <auto Free> struct FreeWith {
    void operator()(auto *object) const { Free(object); }
};

} // namespace platform
