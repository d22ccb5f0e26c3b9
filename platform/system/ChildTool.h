#pragma once

#include "platform/base/Result.h"
#include "platform/system/Files.h"

#include <QByteArray>
#include <QStringList>
#include <functional>
#include <memory>
#include <sys/types.h>

namespace platform {

/// A program that does a piece of work for the editor, and what goes in and out of it. One thread may write
/// while another reads. The tool, and whatever it has started, ends with this object at the latest,
/// also when the editor is killed.
///
/// It speaks English and writes numbers with a point, in UTF-8, whatever the desktop's language.
class ChildTool {
public:
    /// Looks for a tool in a folder, beside the editor and on the PATH.
    static Result<QString> find(const QString &name, const QString &folder = {});

    /// What the tool writes to its standard output: bytes for read(), which then has to be called until the
    /// end, or something to be told, as on its standard error.
    enum class Output { Bytes, Words };
    /// Asked several times a second while a call waits. Yes: the call fails as cancelled.
    using Cancelled = std::function<bool()>;
    static Result<std::unique_ptr<ChildTool>> start(const QString &program, const QStringList &arguments,
                                                    Output output, const Cancelled &cancelled = {});
    ~ChildTool();

    /// Waits until the tool has taken all. A tool that ends before that fails.
    Result<> write(const void *bytes, int64_t count);
    void closeInput();
    /// Waits for as many bytes. Fewer: these were the last.
    Result<int64_t> read(void *to, int64_t count);

    /// Closes the input and waits for the end. Fails unless the tool says that all went well; the error has
    /// its exit status and its last words.
    Result<> finish();

    /// What the tool has told; the beginning may be missing of more than a few megabytes.
    QString words() const;

private:
    struct Words;

    ChildTool(const QString &name, pid_t process, const Cancelled &cancelled);
    Result<> waitFor(int file, short events) const;
    int end();

    const QString _name;
    const Cancelled _cancelled;
    pid_t _process; ///< also the number of its group; 0 when it has ended
    std::shared_ptr<Words> _words;
    OpenFile _input, _output;
    OpenFile _leash; ///< the tool ends when the last holder of this has gone
};

} // namespace platform
