#include "helpers/units/Listing.h"
#include "helpers/units/Session.h"

#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>
#ifdef __SSE__
#include <xmmintrin.h>
#endif

// Turns off checks that would report faults of units.
extern "C" const char *__asan_default_options() {
    return "detect_leaks=0:alloc_dealloc_mismatch=0:new_delete_type_mismatch=0:handle_segv=0";
}

/// Ends the process when the editor has ended, because a unit may hang, even in its exit handlers.
static void endWith(int socket) {
    std::thread([socket] {
        pollfd waited = {socket, POLLRDHUP, 0};
        while (poll(&waited, 1, -1) <= 0) {}
        sleep(2);
        _exit(1);
    }).detach();
}

/// Protects the editor from units that print, open files or crash.
static void prepareProcess() {
    const int nothing = open("/dev/null", O_RDWR);
    dup2(nothing, STDIN_FILENO);
    if (!getenv("VELMORA_UNITS_TALK")) {
        dup2(nothing, STDOUT_FILENO);
        dup2(nothing, STDERR_FILENO);
    }
    const rlimit none = {0, 0};
    setrlimit(RLIMIT_CORE, &none);
    signal(SIGCHLD, SIG_DFL);
    signal(SIGPIPE, [](int) {}); // not ignored, because programs started by a unit would inherit that
#ifdef __SSE__
    _mm_setcsr(_mm_getcsr() | 0x8040); // treats extremely small numbers as 0, because they take much longer
#endif
}

static void runUnit(LilvWorld *world, const LilvPlugin *plugin, const platform::UnitFiles &files) {
    prepareProcess();
    endWith(files.socket);
    if (plugin) {
        Session(Description(world, plugin), files).run();
    } else if (const auto question = platform::receiveUnitMessage(files.socket)) {
        platform::sendUnitMessage(files.socket, question->contains("stamp")
                                                    ? installedUnits((*question)["stamp"].toString())
                                                    : QVariantMap{{"error", "It is not installed"}});
    }
}

static const LilvPlugin *pluginFor(LilvWorld *world, const QByteArray &uri) {
    const Lilv<LilvNode> node(uri.isEmpty() ? nullptr : lilv_new_uri(world, uri));
    const LilvPlugin *const plugin =
        node ? lilv_plugins_get_by_uri(lilv_world_get_all_plugins(world), node.get()) : nullptr;
    if (plugin) // its description is read once here, and is then known to all processes
        lilv_node_free(lilv_plugin_get_name(plugin));
    return plugin;
}

/// Reads requests of the editor from its standard input. This process runs no code of units, so each unit
/// starts in a clean copy of it.
int main() {
    signal(SIGCHLD, SIG_IGN);
    const Lilv<LilvWorld> world = Description::world();
    while (const auto request = platform::receiveUnitRequest(STDIN_FILENO)) {
        const auto &[uri, files] = *request;
        const LilvPlugin *const plugin = pluginFor(world.get(), uri.constData());
        if (fork() == 0) {
            runUnit(world.get(), plugin, files);
            _exit(0);
        }
        for (const int file : files.all())
            close(file);
    }
}
