#include "platform/events/Threads.h"
#include "tests/support/Application.h"

#include <QApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QWidget>
#include <algorithm>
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

namespace {

/// Closes what stands in the way of the next test. A window may ask something before it closes, and one alert
/// may follow another.
void closeWindows() {
    for (int closed = 0; closed < 100; ++closed) {
        const QWidgetList windows = QApplication::topLevelWidgets();
        const auto open = std::ranges::find_if(windows, &QWidget::isVisible);
        if (open == windows.end())
            return;
        QWidget *window = QApplication::activeModalWidget() ? QApplication::activeModalWidget() : *open;
        if (!window->close())
            window->hide();
        QCoreApplication::processEvents();
    }
}

/// Takes away what a test has left behind: its windows, its work in the background, its settings and files.
/// So the next one begins with a new user, and with no threads that a forked process would miss.
class NewUser : public testing::EmptyTestEventListener {
public:
    explicit NewUser(const QString &home) : _home(home) {}

private:
    void OnTestEnd(const testing::TestInfo &) override {
        closeWindows();
        platform::finishBackground(10);
        closeWindows();
        forgetSettings();
        for (const QFileInfo &left :
             QDir(_home).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
            left.isDir() && !left.isSymLink() ? QDir(left.filePath()).removeRecursively()
                                              : QFile::remove(left.filePath());
    }

    const QString _home;
};

} // namespace

/// Runs tests with an application object, without a screen, and with temporary folders in place of the
/// user's.
int main(int argc, char **argv) {
    // Destroyed after main(), because settings are written until the program ends.
    static const QTemporaryDir home;
    for (const char *folder :
         {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().toUtf8());
    qputenv("LC_ALL", "C.UTF-8"); // tests expect the same texts on every desktop
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");

    GTEST_FLAG_SET(recreate_environments_when_repeating, false); // programs keep the desktop that they know
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new NewUser(home.path()));
    const std::unique_ptr<QCoreApplication> application = makeApplication(argc, argv);
    const int result = RUN_ALL_TESTS();
    platform::finishBackground(10); // jobs that still run would count as leaks
    return result;
}
