#pragma once

#include <csignal>
#include <memory>

namespace platform {

/// Where a thread notes how it crashed when its own stack is used up, as by recursion without end. Each
/// thread of the program makes one first, and has it until it ends.
class CrashStack {
public:
    CrashStack() {
        const stack_t own = {_bytes.get(), 0, Size};
        sigaltstack(&own, &_before);
    }
    ~CrashStack() { sigaltstack(&_before, nullptr); }
    CrashStack(const CrashStack &) = delete;
    CrashStack &operator=(const CrashStack &) = delete;

private:
    static constexpr size_t Size = 1 << 16;
    const std::unique_ptr<char[]> _bytes = std::make_unique_for_overwrite<char[]>(Size);
    stack_t _before = {};
};

} // namespace platform
