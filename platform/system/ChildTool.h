#pragma once

#include "platform/base/Result.h"
#include "platform/system/Files.h"

#include <QByteArray>
#include <QStringList>
#include <functional>
#include <memory>
#include <sys/types.h>

namespace platform {

/// A program that works for the editor, with pipes for its input and output. One thread may write while
/// another one reads. The tool, and all programs that it has started, end with this object at the latest,
/// also when the editor is killed.
///
/// Tools run in English, with UTF-8 and decimal points, whatever the desktop's language.
class ChildTool {
public:
    /// Looks for a tool in a folder, beside the editor and in PATH, and returns its path. If it is missing,
    /// the error names the package that users can install, if there is one.
    static Result<QString> find(const QString &name, const QString &folder = {}, const QString &package = {});

    /// The kind of the tool's standard output: Bytes for read(), which must then be called until the end, or
    /// Words for messages, like those on standard error.
    enum class Output { Bytes, Words };
    /// Called several times a second while a call waits. If it returns true, the call fails as cancelled.
    using Cancelled = std::function<bool()>;
    static Result<std::unique_ptr<ChildTool>> start(const QString &program, const QStringList &arguments,
                                                    Output output, const Cancelled &cancelled = {});
    ~ChildTool();

    /// Waits until the tool has read all bytes. Fails if the tool ends before that.
    Result<> write(const void *bytes, int64_t count);
    void closeInput();
    /// Waits for count bytes, and returns how many it has read: fewer only at the end of the output.
    Result<int64_t> read(void *to, int64_t count);

    /// Closes the input and waits for the tool to end. Fails if its exit status isn't 0; the error contains
    /// the status and the tool's last message. Its code is GaveUp, unless the tool was killed or has crashed.
    Result<> finish();
    static constexpr int GaveUp = 10'000;

    /// Returns the messages of the tool. If they are longer than a few megabytes, the beginning may be
    /// missing.
    QString words() const;

private:
    struct Words;

    ChildTool(const QString &name, pid_t process, const Cancelled &cancelled);
    Result<> waitFor(int file, short events) const;
    int end();

    const QString _name;
    const Cancelled _cancelled;
    pid_t _process; ///< also the id of its process group; 0 when it has ended
    std::shared_ptr<Words> _words;
    OpenFile _input, _output;
    OpenFile _leash; ///< the tool is killed when the last copy of this file is closed
};

} // namespace platform
