#pragma once

#include "app/updates/FileDownload.h"
#include "app/updates/VersionInfo.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QWidget>
#include <atomic>
#include <memory>

class NewVersion;

/// Looks for new versions, downloads them, and has them installed after the program has ended. Only one check
/// or download runs at a time. Use it on the main thread; no function waits.
///
/// The setting "QMUpdatesURL" is the server's address. Its archives must be signed with the private key that
/// belongs to ":/updates.pem".
class QMUpdater : public platform::CommandTarget, public std::enable_shared_from_this<QMUpdater> {
    Q_DECLARE_TR_FUNCTIONS(QMUpdater)
public:
    static QMUpdater &sharedInstance();
    /// Creates an updater for the program in a folder. The folder is empty if the program is updated in
    /// another way.
    QMUpdater(const QString &program, const QByteArray &publicKey);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    enum Outcome { Refused = -2, Failed = -1, Cancelled = 0, Found = 1, NoNewVersion = 2 };
    struct Result {
        VersionInfo info; ///< set when a version has been found or downloaded
        /// Set after a download; its files are deleted together with the last reference.
        std::shared_ptr<NewVersion> download = {};
        platform::Error error = {}; ///< set after a failure
    };
    using Completion = std::function<void(const Result &, Outcome)>;

    /// Call this at the start of the program. Checks for a new version if the user wants that and it is time
    /// to do so. Also reports a failed installation.
    void performPeriodicCheck();
    /// Checks for a new version and, if the user agrees, downloads and installs it. With `silent`, there is
    /// no message if no new version exists.
    void checkAndInstall(bool silent);

    void checkNow(const Completion &completion);
    /// Cancels the running check or download, whose completion is called before this returns.
    void cancel();
    void download(const VersionInfo &info, const DownloadProgress &progress, const Completion &completion);

    /// Show alerts, as sheets if there is a window. Their functions are called if the user wants to continue.
    void askToProceed(const VersionInfo &info, QWidget *window, const std::function<void()> &proceed) const;
    void askToInstall(const Result &download, QWidget *window);
    static void noNewVersionWithWindow(QWidget *window);
    static void presentError(const Result &result, QWidget *window);

private:
    struct Operation {
        Completion completion;
        std::atomic<bool> cancelled = false;

        platform::Result<QByteArray> ask(const QUrl &url, int64_t mostBytes) const;
    };
    using Running = std::shared_ptr<Operation>;

    void checkForUpdates() { checkAndInstall(false); }
    Running begin(const Completion &completion);
    void end(const Running &operation, const Result &result, Outcome outcome);
    void readAnswer(const Running &operation, const platform::Result<QByteArray> &answer);
    void startDownload(const VersionInfo &info);
    void checkDownload(const Running &operation, const Result &download);
    void installWhenQuitting(const Result &download);
    void installNow(const Result &download);
    void install();

    const QString _program;
    const QByteArray _publicKey;
    Running _running;       ///< null if nothing is running
    Result _toInstall;      ///< installed when the program quits
    bool _restarts = false; ///< whether the program is started again after that
    QObject _listener;
};
