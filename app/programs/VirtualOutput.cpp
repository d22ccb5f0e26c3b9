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

/// The properties of the output, and of the stream that plays its sound.
static const QByteArray Output = R"({ node.description = "Velmora Pro Output"  node.name = VelmoraVD_UID
      media.class = Audio/Sink  priority.session = 10 })",
                        Heard = R"({ node.description = "Velmora Pro Output"  node.name = VelmoraVD_UID.heard
      node.passive = true })";

/// Creates the output at the server's start. Because of "nofail", the server also starts if something is
/// wrong with it.
static const QByteArray Configuration = R"(context.modules = [
  { name = libpipewire-module-loopback flags = [ ifexists nofail ] args = {
      audio.position = [ FL FR ]
      capture.props = )" + Output +
                                        "\n      playback.props = " + Heard + " } } ]\n";

/// Returns the path of the configuration file that the server reads at its start.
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

/// Starts a process that provides the output. It ends when the output is destroyed or the server ends.
static Result<> startProcess() {
    const auto program = platform::ChildTool::find("pw-loopback", {}, "pipewire-bin");
    if (!program)
        return program.error();
    QProcess process; // outlives the editor, because programs may be playing on the output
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
    if (!started) // a configuration that the server refuses must not prevent its next start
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
