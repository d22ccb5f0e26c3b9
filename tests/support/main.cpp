#include "platform/events/Threads.h"
#include "tests/support/Application.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

// Memory that the shared library allocates by new(std::nothrow), as sorting does, comes from the sanitizer,
// but is freed through the C++ library, which the sanitizer mistakes for free(). The sanitizer also guesses
// where libraries store their thread-local data: at some addresses the guess is wrong, and the search for
// leaks crashes.
extern "C" const char *__asan_default_options() {
    return "alloc_dealloc_mismatch=0:intercept_tls_get_addr=0";
}

// The library leaks memory whenever it sets up surround sound.
extern "C" const char *__lsan_default_suppressions() { return "leak:vorbis_encode_setup_init"; }

/// Runs tests with an application object, without a screen, and with temporary folders in place of the
/// user's.
int main(int argc, char **argv) {
    // Destroyed after main(), because settings are written until the program ends.
    static const QTemporaryDir home;
    for (const char *folder :
         {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().toUtf8());
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");

    testing::InitGoogleTest(&argc, argv);
    const std::unique_ptr<QCoreApplication> application = makeApplication(argc, argv);
    const int result = RUN_ALL_TESTS();
    platform::finishBackground(10); // jobs that still run would count as leaks
    return result;
}
