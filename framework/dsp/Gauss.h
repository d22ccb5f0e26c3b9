#pragma once

#include <cstdint>

/// Generates normally distributed random numbers, with mean 0 and deviation 1. Equal seeds give equal
/// numbers.
class Gauss {
public:
    explicit Gauss(uint64_t seed) : _state(seed) {}
    float next();

private:
    uint64_t bits();
    double uniform(); ///< returns a number above 0 and up to 1
    float tail(bool negative);

    uint64_t _state;
};
