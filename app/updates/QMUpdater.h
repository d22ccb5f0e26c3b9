#pragma once

#include "app/updates/FileDownload.h"
#include "app/updates/VersionInfo.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QWidget>
#include <atomic>
#include <memory>

class NewVersion;

/// Finds out whether there is a newer version, brings it, and has it put in the place of this one when the
/// program has ended. One check or download runs at a time. All happens on the main thread, which waits for
/// nothing.
///
/// The server's address is the setting "QMUpdatesURL", and its archives must be signed with the key that
/// belongs to ":/updates.pem".
class QMUpdater : public platform::CommandTarget, public std::enable_shared_from_this<QMUpdater> {
    Q_DECLARE_TR_FUNCTIONS(QMUpdater)
public:
    static QMUpdater &sharedInstance();
    /// For the program in a folder; empty: something else looks after it.
    QMUpdater(const QString &program, const QByteArray &publicKey);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    enum Outcome { Refused = -2, Failed = -1, Cancelled = 0, Found = 1, NoNewVersion = 2 };
    struct Result {
        VersionInfo info;                          ///< when something was found or downloaded
        std::shared_ptr<NewVersion> download = {}; ///< after a download; its files go with the last holder
        platform::Error error = {};                ///< after a failure
    };
    using Completion = std::function<void(const Result &, Outcome)>;

    /// For the start of the program: checks if the user wants that and it is time. Says what became of an
    /// installation.
    void performPeriodicCheck();
    /// Checks, and goes on until the new version is installed, as far as the user agrees. Silent: says
    /// nothing if there is none.
    void checkAndInstall(bool silent);

    void checkNow(const Completion &completion);
    /// What runs, at once: its completion hears of it before this returns.
    void cancel();
    void download(const VersionInfo &info, const DownloadProgress &progress, const Completion &completion);

    /// Alerts, as sheets if there is a window. Their completion is called if the user wants to go on.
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
    Running _running;       ///< null: idle
    Result _toInstall;      ///< when the program quits
    bool _restarts = false; ///< after that
    QObject _listener;
};
