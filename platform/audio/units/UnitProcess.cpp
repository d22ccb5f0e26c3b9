#include "platform/audio/units/UnitProcess.h"

#include "platform/audio/units/UnitMessages.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QFile>
#include <QStandardPaths>
#include <algorithm>
#include <mutex>
#include <poll.h>
#include <spawn.h>
#include <sys/eventfd.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <vector>

namespace platform {

/// A unit may load files in its first block, while the machine is busy.
static constexpr int FirstPatience = 10'000, Patience = 2'000; // milliseconds
/// In milliseconds: much less than players read ahead.
static constexpr int LivePatience = 100;

namespace {

/// The program that starts the processes of units. It is started with the first of them, and ends when its
/// socket is closed.
class Server {
public:
    static Server &shared() {
        static Server server;
        return server;
    }

    Result<> request(const QString &uri, const UnitFiles &files) {
        const std::lock_guard lock(_mutex);
        // The first attempt may find that the program has ended.
        for (int attempt = 0; attempt < 2; attempt++) {
            if (_socket < 0)
                if (const Result<> begun = begin(); !begun)
                    return begun;
            if (sendUnitRequest(_socket, uri.toUtf8() + '\0', files))
                return {};
            end();
        }
        return errorWithCode(EPIPE);
    }

    void forget() {
        const std::lock_guard lock(_mutex);
        end();
    }

private:
    void end() {
        _socket = OpenFile();
        if (_process)
            waitpid(_process, nullptr, 0);
        _process = 0;
    }

    static Result<QString> program() {
        const QString folder = QCoreApplication::applicationDirPath();
        const QString found = QStandardPaths::findExecutable("velmora-units", {folder, folder + "/../bin"});
        if (found.isEmpty())
            return errorWithCode(ENOENT);
        return found;
    }

    /// Returns the user's environment, which views need for the desktop, but with a language that has decimal
    /// points.
    static std::vector<QByteArray> environment() {
        std::vector<QByteArray> variables = {"LC_ALL=C.UTF-8"};
        for (char **variable = environ; *variable; variable++)
            if (const QByteArray text(*variable); !text.startsWith("LC_") && !text.startsWith("LANG"))
                variables.push_back(text);
        return variables;
    }

    Result<> begin() {
        const Result<QString> path = program();
        if (!path)
            return path.error();
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
            return lastSystemError();
        OpenFile ours(ends[0]);
        const OpenFile its(ends[1]);

        std::vector<QByteArray> variables = environment();
        std::vector<char *> pointers;
        for (QByteArray &variable : variables)
            pointers.push_back(variable.data());
        pointers.push_back(nullptr);
        const QByteArray name = QFile::encodeName(*path);
        char *const arguments[] = {const_cast<char *>(name.data()), nullptr};
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, its, STDIN_FILENO);
        const int failure = posix_spawn(&_process, name, &files, nullptr, arguments, pointers.data());
        posix_spawn_file_actions_destroy(&files);
        if (failure) {
            _process = 0;
            return errorWithCode(failure);
        }
        _socket = std::move(ours);
        return {};
    }

    std::mutex _mutex; // guards the following members
    OpenFile _socket;
    pid_t _process = 0;
};

} // namespace

Result<std::shared_ptr<UnitProcess>> UnitProcess::start(const QString &uri) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return lastSystemError();
    const OpenFile its(ends[1]);
    std::shared_ptr<UnitProcess> process(new UnitProcess);
    process->_files[Socket] = OpenFile(ends[0]);
    process->_files[Sound] = OpenFile(memfd_create("velmora-unit", MFD_CLOEXEC));
    for (const File event : {ToUnit, FromUnit})
        process->_files[event] = OpenFile(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    if (std::ranges::any_of(process->_files, [](int file) { return file < 0; }) ||
        ftruncate(process->_files[Sound], sizeof(UnitBlocks)) != 0)
        return lastSystemError();
    void *const memory =
        mmap(nullptr, sizeof(UnitBlocks), PROT_READ | PROT_WRITE, MAP_SHARED, process->_files[Sound], 0);
    if (memory == MAP_FAILED)
        return lastSystemError();
    // New memory is zeroed, which is the initial state.
    process->_blocks = static_cast<UnitBlocks *>(memory);

    // A process that hangs must not block the editor.
    const timeval patience = {Patience / 1000, 0};
    setsockopt(process->socket(), SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    setsockopt(process->socket(), SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    const Result<> requested = Server::shared().request(
        uri, {its, process->_files[Sound], process->_files[ToUnit], process->_files[FromUnit]});
    if (!requested)
        return requested.error();
    return process;
}

void UnitProcess::forgetUnits() { Server::shared().forget(); }

UnitProcess::~UnitProcess() {
    if (_blocks)
        munmap(_blocks, sizeof *_blocks);
}

/// Closes the connection after a failure: after half of a message, the process couldn't read any other, and
/// the editor would wait for each.
bool UnitProcess::send(const QVariantMap &message) {
    if (sendUnitMessage(socket(), message))
        return true;
    pollfd other = {socket(), 0, 0}; // reports only that the connection was closed
    _hangs |= poll(&other, 1, 0) == 0;
    shutdown(socket(), SHUT_RDWR);
    return false;
}

std::optional<QVariantMap> UnitProcess::receive(int milliseconds) const {
    pollfd waited = {socket(), POLLIN, 0};
    return poll(&waited, 1, milliseconds) > 0 ? receiveUnitMessage(socket()) : std::nullopt;
}

void UnitProcess::write(const AudioBuffers &buffers) {
    const uint32_t number = _blocks->written;
    for (int channel = 0; channel < buffers.count(); channel++)
        std::copy_n(buffers.samples<float>(channel), UnitBlocks::Frames, _blocks->block(number)[channel]);
    _blocks->written = number + 1;
}

UnitProcess::Answer UnitProcess::process(const AudioBuffers &buffers) {
    constexpr uint32_t Ahead = Latency / UnitBlocks::Frames;
    const uint32_t number = _blocks->written;
    if (_blocks->waiting() >= UnitBlocks::Count)
        return Answer::Hangs;
    write(buffers);
    // Waking the process for every single block would take more time than most units need.
    if (_blocks->waiting() >= Ahead / 2)
        wakeUnit();
    if (number < Ahead) {
        buffers.silence(0, UnitBlocks::Frames * int64_t(sizeof(float)));
        return Answer::Sound;
    }
    const Answer answer = waitFor(number - Ahead);
    if (answer == Answer::Sound)
        for (int channel = 0; channel < buffers.count(); channel++)
            std::copy_n(_blocks->block(number - Ahead)[channel], UnitBlocks::Frames,
                        buffers.samples<float>(channel));
    return answer;
}

void UnitProcess::wakeUnit() {
    if (_blocks->unitSleeps.exchange(false))
        eventfd_write(_files[ToUnit], 1);
}

UnitProcess::Answer UnitProcess::waitFor(uint32_t block) {
    const auto isFinished = [&] { return int32_t(_blocks->finished - block) > 0; };
    const int mostPatience = block == 0 ? FirstPatience : Patience;
    while (!isFinished()) {
        wakeUnit();
        _blocks->editorSleeps = true;
        if (isFinished())
            break;
        pollfd waited[] = {{_files[FromUnit], POLLIN, 0}, {socket(), POLLRDHUP, 0}};
        // After the first late block, there is no time left to wait.
        const int patience = !_isLive ? mostPatience : _late.isValid() ? 0 : LivePatience;
        if (poll(waited, 2, patience) == 0) {
            if (!_late.isValid())
                _late.start();
            return _isLive && _late.elapsed() < mostPatience ? Answer::Later : Answer::Hangs;
        }
        if (waited[1].revents && !isFinished())
            return Answer::HasEnded;
        eventfd_t events;
        eventfd_read(_files[FromUnit], &events);
    }
    _late.invalidate();
    return Answer::Sound;
}

void UnitProcess::hear(const AudioBuffers &buffers) {
    if (_blocks->waiting() < UnitBlocks::Count)
        write(buffers);
}

} // namespace platform
