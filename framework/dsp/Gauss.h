#pragma once

#include <cstdint>

/// Random numbers with a normal distribution: around 0, with a deviation of 1. Equal seeds give equal
/// numbers.
class Gauss {
public:
    explicit Gauss(uint64_t seed) : _state(seed) {}
    float next();

private:
    uint64_t bits();
    double uniform(); ///< above 0, up to 1
    float tail(bool negative);

    uint64_t _state;
};
