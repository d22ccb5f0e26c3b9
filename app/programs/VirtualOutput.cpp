#include "app/programs/VirtualOutput.h"

#include "framework/playback/QMOutputDevice.h"
#include "platform/system/ChildTool.h"
#include "platform/system/Files.h"

#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <signal.h>
#include <thread>

using namespace std::chrono_literals;
using platform::Error;
using platform::Result;

/// The output, and the stream by which it is heard. The server starts without it if there is something wrong.
static const QByteArray Module = R"(
  { name = libpipewire-module-loopback flags = [ ifexists nofail ] args = {
      node.description = "Velmora Pro Output"  audio.position = [ FL FR ]
      capture.props = { node.name = VelmoraVD_UID  media.class = Audio/Sink  priority.session = 10 }
      playback.props = { node.name = VelmoraVD_UID.heard  node.passive = true } } }
)";

/// What a process needs to offer a module to the server.
static const QByteArray ProcessModules = R"(
  { name = libpipewire-module-rt flags = [ ifexists nofail ] }
  { name = libpipewire-module-protocol-native }
  { name = libpipewire-module-client-node }
  { name = libpipewire-module-adapter })";

static const QByteArray Libraries = R"(context.spa-libs = {
  audio.convert.* = audioconvert/libspa-audioconvert
  support.* = support/libspa-support
}
)";

/// Which the server reads when it starts.
static QString serverFile() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           "/pipewire/pipewire.conf.d/50-velmora.conf";
}

static QString processFile() {
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/velmora-output.conf";
}

bool VirtualOutput::isInstalled() { return QFile::exists(serverFile()); }

bool VirtualOutput::isThere() { return deviceWithId(Id).has_value(); }

static bool becomes(bool there) {
    for (int attempt = 0; attempt < 100 && VirtualOutput::isThere() != there; attempt++)
        std::this_thread::sleep_for(30ms);
    return VirtualOutput::isThere() == there;
}

static Result<> startProcess() {
    const auto program = platform::ChildTool::find("pipewire");
    if (!program)
        return program.error();
    const QByteArray content = Libraries + "context.modules = [" + ProcessModules + Module + "]\n";
    if (const auto written = platform::writeFile(processFile(), content); !written)
        return written;
    QProcess process; // which outlives the editor, as programs may be playing there
    process.setProgram(*program);
    process.setArguments({"-c", processFile()});
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    if (process.startDetached() && becomes(true))
        return {};
    return Error{"VirtualOutput", 1, VirtualOutput::tr("The sound server doesn't take it.")};
}

/// Also one that another run of the editor has started.
static void endProcess() {
    const QByteArray wanted = QByteArray("pipewire\0-c\0", 12) + processFile().toUtf8() + '\0';
    for (const QString &process : QDir("/proc").entryList(QDir::Dirs)) {
        const auto command = platform::readFile("/proc/" + process + "/cmdline");
        if (command && command->endsWith(wanted))
            kill(process.toInt(), SIGTERM);
    }
    QFile::remove(processFile());
}

Result<> VirtualOutput::install() {
    const QString file = serverFile();
    if (!QDir().mkpath(QFileInfo(file).path()))
        return Error{"VirtualOutput", 2, tr("“%1” can't be written.").arg(file)};
    if (const auto written = platform::writeFile(file, "context.modules = [" + Module + "]\n"); !written)
        return written;
    const auto started = isThere() ? Result<>() : startProcess();
    if (!started) // what the server refuses now must not keep it from starting
        (void)uninstall();
    return started;
}

Result<> VirtualOutput::uninstall() {
    if (QFile file(serverFile()); file.exists() && !file.remove())
        return Error{"VirtualOutput", 3, tr("“%1” can't be removed.").arg(file.fileName())};
    endProcess();
    QProcess process; // for the one that the server has made
    process.start("pw-cli", {"destroy", Id});
    process.waitForFinished();
    return becomes(false) ? Result<>() : Error{"VirtualOutput", 4, tr("The sound server keeps it.")};
}
