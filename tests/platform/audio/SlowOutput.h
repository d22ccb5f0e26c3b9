#pragma once

#include <pipewire/filter.h>
#include <pipewire/pipewire.h>

/// An output named "slow" that reports a latency.
class SlowOutput {
public:
    explicit SlowOutput(int64_t nanoseconds);
    ~SlowOutput();

private:
    pw_thread_loop *const _loop;
    pw_filter *_filter;
};
