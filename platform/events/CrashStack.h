#pragma once

#include <csignal>
#include <memory>

namespace platform {

/// A separate stack on which a thread can report a crash when its own stack is full, for example after
/// endless recursion. Each thread of the program creates one first, and keeps it until it ends.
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
