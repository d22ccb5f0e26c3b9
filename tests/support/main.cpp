#include "platform/events/Threads.h"
#include "tests/support/Application.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

// Memory that the shared library takes with new(std::nothrow), as sorting does, comes from the sanitizer, but
// goes back through the C++ library, which it mistakes for free(). And it guesses where libraries keep what
// belongs to a thread: at some addresses wrongly, and then the search for leaks crashes.
extern "C" const char *__asan_default_options() {
    return "alloc_dealloc_mismatch=0:intercept_tls_get_addr=0";
}

// The library loses memory of its own whenever it sets up surround sound.
extern "C" const char *__lsan_default_suppressions() { return "leak:vorbis_encode_setup_init"; }

/// Runs tests with an application object, without a screen, and with folders of their own in place of the
/// user's.
int main(int argc, char **argv) {
    static const QTemporaryDir home; // outlives main(), as settings are written until the program ends
    for (const char *folder :
         {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().toUtf8());
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");

    testing::InitGoogleTest(&argc, argv);
    const std::unique_ptr<QCoreApplication> application = makeApplication(argc, argv);
    const int result = RUN_ALL_TESTS();
    platform::finishBackground(10); // what still runs would count as leaked
    return result;
}
