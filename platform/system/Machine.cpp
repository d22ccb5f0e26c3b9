#include "platform/system/Machine.h"

#include "platform/system/Files.h"

#include <QFile>
#include <QSet>
#include <atomic>
#include <chrono>
#include <sched.h>
#include <thread>
#include <unistd.h>

namespace platform {

int physicalCores() {
    cpu_set_t allowed;
    if (sched_getaffinity(getpid(), sizeof allowed, &allowed) != 0)
        return std::max(1, int(std::thread::hardware_concurrency()));
    QSet<QByteArray> cores; // each identified by the list of its threads
    for (int thread = 0; thread < CPU_SETSIZE; ++thread) {
        if (!CPU_ISSET(thread, &allowed))
            continue;
        const QString topology = QString("/sys/devices/system/cpu/cpu%1/topology/").arg(thread);
        cores += readFile(topology + "thread_siblings_list").value_or(QByteArray::number(thread));
    }
    return int(cores.size());
}

bool isSandboxed() { return QFile::exists("/.flatpak-info"); }

static std::atomic<int64_t> timeOfTest = 0;

void setMicrosecondsSinceBoot(int64_t time) { timeOfTest = time; }

int64_t microsecondsSinceBoot() {
    if (const int64_t time = timeOfTest)
        return time;
    const auto time = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::microseconds>(time).count();
}

} // namespace platform
