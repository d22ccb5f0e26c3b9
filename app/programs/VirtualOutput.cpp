#include "app/programs/VirtualOutput.h"

#include "framework/playback/QMOutputDevice.h"
#include "platform/system/ChildTool.h"
#include "platform/system/Files.h"

#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <thread>

using namespace std::chrono_literals;
using platform::Error;
using platform::Result;

/// The output, and the stream by which it is heard.
static const QByteArray Output = R"({ node.description = "Velmora Pro Output"  node.name = VelmoraVD_UID
      media.class = Audio/Sink  priority.session = 10 })",
                        Heard = R"({ node.description = "Velmora Pro Output"  node.name = VelmoraVD_UID.heard
      node.passive = true })";

/// The server starts without it if there is something wrong.
static const QByteArray Configuration = R"(context.modules = [
  { name = libpipewire-module-loopback flags = [ ifexists nofail ] args = {
      audio.position = [ FL FR ]
      capture.props = )" + Output +
                                        "\n      playback.props = " + Heard + " } } ]\n";

/// Which the server reads when it starts.
static QString serverFile() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           "/pipewire/pipewire.conf.d/50-velmora.conf";
}

bool VirtualOutput::isInstalled() { return QFile::exists(serverFile()); }

bool VirtualOutput::isThere() { return deviceWithId(Id).has_value(); }

static bool becomes(bool there) {
    for (int attempt = 0; attempt < 100 && VirtualOutput::isThere() != there; attempt++)
        std::this_thread::sleep_for(30ms);
    return VirtualOutput::isThere() == there;
}

/// It ends when the output is destroyed, and with the server.
static Result<> startProcess() {
    const auto program = platform::ChildTool::find("pw-loopback");
    if (!program)
        return program.error();
    QProcess process; // which outlives the editor, as programs may be playing there
    process.setProgram(*program);
    process.setArguments({"-m", "[ FL FR ]", "--capture-props", Output, "--playback-props", Heard});
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    if (process.startDetached() && becomes(true))
        return {};
    return Error{"VirtualOutput", 1, VirtualOutput::tr("The sound server doesn't take it.")};
}

Result<> VirtualOutput::install() {
    const QString file = serverFile();
    if (!QDir().mkpath(QFileInfo(file).path()))
        return Error{"VirtualOutput", 2, tr("“%1” can't be written.").arg(file)};
    if (const auto written = platform::writeFile(file, Configuration); !written)
        return written;
    const auto started = isThere() ? Result<>() : startProcess();
    if (!started) // what the server refuses now must not keep it from starting
        (void)uninstall();
    return started;
}

Result<> VirtualOutput::uninstall() {
    if (QFile file(serverFile()); file.exists() && !file.remove())
        return Error{"VirtualOutput", 3, tr("“%1” can't be removed.").arg(file.fileName())};
    QProcess process;
    process.start("pw-cli", {"destroy", Id});
    process.waitForFinished();
    return becomes(false) ? Result<>() : Error{"VirtualOutput", 4, tr("The sound server keeps it.")};
}
