#include "tests/support/DeviceThread.h"

#ifdef __has_feature
#if __has_feature(address_sanitizer)
#define __SANITIZE_ADDRESS__ // g++ defines this name
#endif
#endif

#ifdef __SANITIZE_ADDRESS__

#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <pthread.h>
#include <sanitizer/allocator_interface.h>
#include <sanitizer/common_interface_defs.h>

const bool DeviceThread::IsWatched = true;

static thread_local bool isDeviceThread = false;

static void forbid(const char *deed) {
    if (!isDeviceThread)
        return;
    isDeviceThread = false;
    std::fprintf(stderr, "The device's thread %s:\n", deed);
    __sanitizer_print_stack_trace();
    std::abort();
}

void DeviceThread::begin() {
    [[maybe_unused]] static const int once =
        __sanitizer_install_malloc_and_free_hooks([](const volatile void *, size_t) { forbid("allocates"); },
                                                  [](const volatile void *) { forbid("frees"); });
    isDeviceThread = true;
}

DeviceThread::DeviceThread() { begin(); }
DeviceThread::~DeviceThread() { isDeviceThread = false; }

/// Replaces the function of the system, also for libraries.
extern "C" int pthread_mutex_lock(pthread_mutex_t *mutex) {
    static const auto lock =
        reinterpret_cast<int (*)(pthread_mutex_t *)>(dlsym(RTLD_NEXT, "pthread_mutex_lock"));
    forbid("locks");
    return lock(mutex);
}

#else

const bool DeviceThread::IsWatched = false;
DeviceThread::DeviceThread() = default;
DeviceThread::~DeviceThread() = default;
void DeviceThread::begin() {}

#endif
