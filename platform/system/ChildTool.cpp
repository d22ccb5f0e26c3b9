#include "platform/system/ChildTool.h"

#include "platform/base/Errors.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <mutex>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

extern "C" { // missing in the header before Debian 12.12
#include <sys/pidfd.h>
}

namespace platform {

namespace {

constexpr qsizetype MostWords = 8 << 20;
constexpr int PipeBytes = 1 << 20; ///< output that a tool can write ahead

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(ChildTool)
};

/// Neither end is inherited by other programs. The one that needs it gets a copy as a standard file.
struct Pipe {
    OpenFile out, in;

    static Result<Pipe> make() {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            return lastSystemError();
        return Pipe{OpenFile(ends[0]), OpenFile(ends[1])};
    }
};

/// Returns an environment without the user's own settings, which might contain additional arguments for a
/// tool.
QByteArrayList environment() {
    QByteArrayList variables = {"LC_ALL=C.UTF-8", "TERM=dumb"};
    for (const char *name : {"PATH", "HOME", "TMPDIR", "LD_LIBRARY_PATH"})
        if (qEnvironmentVariableIsSet(name))
            variables.push_back(QByteArray(name) + '=' + qgetenv(name));
    return variables;
}

std::vector<char *> pointersTo(QByteArrayList &texts) {
    std::vector<char *> pointers;
    for (QByteArray &text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

/// Converts an argument, which may be the path of a file that exists or will be created. The names of the
/// file and its folders needn't be valid UTF-8.
QByteArray bytesOf(const QString &argument) {
    const QByteArray path = systemPath(argument);
    const QByteArray folder = path.left(path.lastIndexOf('/') + 1);
    return access(path, F_OK) == 0 || access(folder, F_OK) == 0 ? path : argument.toUtf8();
}

/// The file descriptor of the pipe by which a tool notices that the editor has ended.
constexpr int Leash = 3;

Result<pid_t> spawn(const QString &program, const QStringList &arguments, int input, int output, int words,
                    int leash) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&files, words, STDERR_FILENO);
    posix_spawn_file_actions_adddup2(&files, leash, Leash);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes,
                             POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    posix_spawnattr_setpgroup(&attributes, 0); // the tool gets a process group of its own
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &signals);

    const QByteArray path = QFile::encodeName(program);
    QByteArrayList texts = {path}, variables = environment();
    for (const QString &argument : arguments)
        texts.push_back(bytesOf(argument));
    pid_t process = 0;
    const int failure = posix_spawn(&process, path, &files, &attributes, pointersTo(texts).data(),
                                    pointersTo(variables).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (failure)
        return errorWithCode(failure);
    return process;
}

/// Makes the system kill a tool, and all programs that it has started, when the other end of this pipe is
/// closed: even if the editor itself is killed.
void endWithEditor(pid_t process, int leash) {
    fcntl(leash, F_SETOWN, -process);
    fcntl(leash, F_SETSIG, SIGKILL);
    fcntl(leash, F_SETFL, O_ASYNC);
}

/// Returns the last line of a tool's messages, which tells what went wrong. Progress messages that overwrite
/// each other count as lines.
QString lastWords(QString words) {
    const QStringList lines = words.replace('\r', '\n').split('\n');
    for (auto line = lines.rbegin(); line != lines.rend(); ++line)
        if (const QString text = line->simplified(); !text.isEmpty())
            return text.left(1000);
    return {};
}

} // namespace

/// The messages of a tool. They are always read, because the tool would otherwise stop and wait.
struct ChildTool::Words {
    OpenFile process; ///< readable when the tool has ended
    OpenFile pipe;
    Completion heard;
    std::mutex mutex; ///< guards the text
    QByteArray text = {};

    void listen() {
        pollfd waited[] = {{pipe, POLLIN, 0}, {process, POLLIN, 0}};
        char some[1 << 14];
        for (;;) {
            if (poll(waited, 2, -1) < 0)
                continue;
            if (!waited[0].revents) // processes that the tool has left may keep the pipe open
                break;
            const ssize_t size = ::read(pipe, some, sizeof some);
            if (size <= 0)
                break;
            const std::lock_guard lock(mutex);
            text.append(some, size);
            if (text.size() > MostWords)
                text.remove(0, MostWords / 2);
        }
        heard.finish();
    }
};

Result<QString> ChildTool::find(const QString &name, const QString &folder, const QString &package) {
    QStringList folders = {QCoreApplication::applicationDirPath()};
    if (!folder.isEmpty())
        folders.prepend(folder);
    QString found = QStandardPaths::findExecutable(name, folders);
    if (found.isEmpty())
        found = QStandardPaths::findExecutable(name);
    if (!found.isEmpty())
        return found;
    const QString text = Texts::tr("The tool %1 was not found.").arg(name);
    return errorWithText(
        package.isEmpty() ? text : text + ' ' + Texts::tr("Install the package \"%1\".").arg(package));
}

Result<std::unique_ptr<ChildTool>> ChildTool::start(const QString &program, const QStringList &arguments,
                                                    Output output, const Cancelled &cancelled) {
    Result<Pipe> input = Pipe::make(), words = Pipe::make(), bytes = Pipe::make(), leash = Pipe::make();
    for (const Result<Pipe> *pipe : {&input, &words, &bytes, &leash})
        if (!*pipe)
            return pipe->error();
    // Writing returns when the pipe is full, so that waiting for space can be cancelled.
    fcntl(input->in, F_SETFL, O_NONBLOCK);
    if (output == Output::Bytes)
        fcntl(bytes->out, F_SETPIPE_SZ, PipeBytes); // the system may allow less

    const Result<pid_t> process =
        spawn(program, arguments, input->out, output == Output::Bytes ? bytes->in : words->in, words->in,
              leash->out);
    if (!process)
        return process.error();
    endWithEditor(*process, leash->out);
    std::unique_ptr<ChildTool> tool(new ChildTool(QFileInfo(program).fileName(), *process, cancelled));
    tool->_input = std::move(input->in);
    tool->_output = std::move(bytes->out);
    tool->_leash = std::move(leash->in);
    tool->_words = std::make_shared<Words>(OpenFile(pidfd_open(*process, 0)), std::move(words->out));
    async([words = tool->_words] { words->listen(); });
    if (tool->_words->process < 0)
        return lastSystemError();
    return tool;
}

ChildTool::ChildTool(const QString &name, pid_t process, const Cancelled &cancelled) :
    _name(name), _cancelled(cancelled), _process(process) {}

ChildTool::~ChildTool() {
    if (_process)
        end();
}

Result<> ChildTool::waitFor(int file, short events) const {
    pollfd waited = {file, events, 0};
    while (poll(&waited, 1, 100) <= 0)
        if (_cancelled && _cancelled())
            return Error::cancelled();
    return {};
}

Result<> ChildTool::write(const void *bytes, int64_t count) {
    for (const auto *next = static_cast<const char *>(bytes); count > 0;) {
        const ssize_t written = ::write(_input, next, size_t(count));
        if (written >= 0) {
            next += written;
            count -= written;
        } else if (errno == EAGAIN) {
            if (Result<> ready = waitFor(_input, POLLOUT); !ready)
                return ready;
        } else if (errno == EPIPE) {
            if (Result<> finished = finish(); !finished)
                return finished;
            return errorWithText(Texts::tr("%1 ended too early.").arg(_name));
        } else if (errno != EINTR) {
            return lastSystemError();
        }
    }
    return {};
}

void ChildTool::closeInput() { _input = OpenFile(); }

/// Waits a little between the reads: tools write in small pieces, and waking up for each one costs more than
/// copying it.
Result<int64_t> ChildTool::read(void *to, int64_t count) {
    int64_t done = 0;
    while (done < count) {
        if (Result<> ready = waitFor(_output, POLLIN); !ready)
            return ready.error();
        const ssize_t size = ::read(_output, static_cast<char *>(to) + done, size_t(count - done));
        if (size < 0 && errno != EINTR)
            return lastSystemError();
        if (size == 0)
            break;
        done += std::max<ssize_t>(size, 0);
        if (size < PipeBytes / 2 && done < count)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return done;
}

Result<> ChildTool::finish() {
    closeInput();
    _output = OpenFile();
    if (Result<> ended = waitFor(_words->process, POLLIN); !ended)
        return ended;
    const int status = end();
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0)
        return {};
    const int result = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    const QString failure = Texts::tr("%1 failed with result %2.").arg(_name).arg(result);
    const QString reason = lastWords(words());
    return errorWithText(reason.isEmpty() ? failure : failure + '\n' + reason, result > 0 ? GaveUp : -1);
}

/// Kills the tool and all programs that it has started. Returns the exit status of the tool.
int ChildTool::end() {
    kill(-_process, SIGKILL);
    int status = 0;
    while (waitpid(_process, &status, 0) < 0 && errno == EINTR) {}
    _process = 0;
    _words->heard.wait();
    // The thread that reads the messages may still keep the text for a moment, but no open files.
    _words->process = OpenFile();
    _words->pipe = OpenFile();
    return status;
}

QString ChildTool::words() const {
    const std::lock_guard lock(_words->mutex);
    return QString::fromUtf8(_words->text);
}

} // namespace platform
