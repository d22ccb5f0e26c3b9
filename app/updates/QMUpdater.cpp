#include "app/updates/QMUpdater.h"

#include "app/shell/Documents.h"
#include "app/updates/NewVersion.h"
#include "app/updates/QMManualManager.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Dates.h"
#include "platform/base/Errors.h"
#include "platform/base/KeyedArchive.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"
#include "platform/network/Http.h"
#include "platform/system/ChildTool.h"
#include "platform/system/UserDefaults.h"

#include <QDateTime>
#include <QDesktopServices>
#include <QFile>
#include <QLocale>
#include <QProcess>

using platform::UserDefaults;

static constexpr int64_t MostBytesOfAnswer = 1 << 20;
static constexpr int MillisecondsForHelper = 10'000;
static constexpr const char *UpdatesKey = "QMUpdatesURL";
static constexpr const char *StatusKey = "QMLastCheckStatus";
static constexpr const char *DateKey = "QMLastCheckDate3";
/// The program that installs updates writes it, too.
static constexpr const char *FailureKey = "QMInstallFailure";

static void setStatus(const QString &status) { UserDefaults::standard().setValue(StatusKey, status); }

QMUpdater &QMUpdater::sharedInstance() {
    static const auto updater = [] {
        QFile key(":/updates.pem");
        return std::make_shared<QMUpdater>(updatedProgram(),
                                           key.open(QFile::ReadOnly) ? key.readAll() : QByteArray());
    }();
    return *updater;
}

QMUpdater::QMUpdater(const QString &program, const QByteArray &publicKey) :
    _program(program), _publicKey(publicKey) {
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &_listener, [this] {
        if (_toInstall.download)
            install();
    });
}

const platform::CommandTable &QMUpdater::commands() const {
    static const auto table = platform::CommandTable().add("checkForUpdates:", &QMUpdater::checkForUpdates);
    return table;
}

bool QMUpdater::validate(platform::CommandItem &) {
    return !UserDefaults::standard().string(UpdatesKey).isEmpty();
}

/// Returns the time of the last check. All editions store it as an archive.
static QDateTime lastCheck() {
    const auto archive = platform::readArchive(UserDefaults::standard().value(DateKey).toByteArray());
    return archive.value_or(QVariant()).toDateTime();
}

static int64_t secondsBetweenChecks() {
    constexpr int64_t Hour = 3600;
    switch (UserDefaults::standard().integer("QMCheckFrequency")) {
    case 0:
        return 22 * Hour;
    case 1:
        return 156 * Hour;
    case 2:
        return 672 * Hour;
    default:
        return 0;
    }
}

void QMUpdater::performPeriodicCheck() {
    UserDefaults &defaults = UserDefaults::standard();
    if (const QString failure = defaults.string(FailureKey); !failure.isEmpty()) {
        QMErrorPresenter::showMessage(tr("The new version could not be installed"),
                                      failure + '\n' + tr("You can go on using this version."));
        defaults.setValue(FailureKey, {});
    }
    if (!_program.isEmpty())
        NewVersion::removeLeft(_program);
    if (!defaults.boolean("QMCheckForUpdates") || defaults.string(UpdatesKey).isEmpty())
        return;
    const QDateTime last = lastCheck();
    if (!last.isValid() || last.secsTo(QDateTime::currentDateTime()) >= secondsBetweenChecks())
        checkAndInstall(true);
}

void QMUpdater::checkAndInstall(bool silent) {
    checkNow([self = shared_from_this(), silent](const Result &result, Outcome outcome) {
        if (outcome == Failed)
            presentError(result, nullptr);
        else if (outcome == NoNewVersion && !silent)
            noNewVersionWithWindow(nullptr);
        if (outcome != Found)
            return;
        if (UserDefaults::standard().boolean("QMDownloadUpdates") && NewVersion::canReplace(self->_program))
            self->startDownload(result.info);
        else
            self->askToProceed(result.info, nullptr,
                               [self, info = result.info] { self->startDownload(info); });
    });
}

/// Begins a check or a download. If another one is running, tells this to the completion and returns null.
QMUpdater::Running QMUpdater::begin(const Completion &completion) {
    if (_running) {
        qCInfo(platform::logger) << "Already checking or downloading";
        completion({}, Refused);
        return {};
    }
    _running = std::make_shared<Operation>();
    _running->completion = completion;
    return _running;
}

void QMUpdater::end(const Running &operation, const Result &result, Outcome outcome) {
    if (_running != operation)
        return; // the operation was cancelled, and another one may be running
    _running.reset();
    const QDateTime now = QDateTime::currentDateTime();
    UserDefaults &defaults = UserDefaults::standard();
    if (const auto archive = platform::writeArchive(now))
        defaults.setValue(DateKey, *archive);
    defaults.setValue("QMLastCheckDateDisplay",
                      QLocale().toString(now, platform::dateFormat() + ' ' + platform::timeFormat()));
    if (outcome == Failed)
        setStatus(result.error.text);
    else
        setStatus(outcome == Found       ? tr("New version available")
                  : outcome == Cancelled ? tr("Cancelled by user")
                                         : tr("No new version available"));
    operation->completion(result, outcome);
}

void QMUpdater::checkNow(const Completion &completion) {
    const Running operation = begin(completion);
    if (!operation)
        return;
    QMManualManager::sharedInstance().checkForRevision();
    platform::async(
        [self = shared_from_this(), operation, url = UserDefaults::standard().string(UpdatesKey)] {
            const auto answer = operation->ask(QUrl(url), MostBytesOfAnswer);
            platform::inMainAsync([=] { self->readAnswer(operation, answer); });
        });
}

platform::Result<QByteArray> QMUpdater::Operation::ask(const QUrl &url, int64_t mostBytes) const {
    return platform::download({url}, mostBytes, [this](int64_t, int64_t) { return cancelled.load(); });
}

void QMUpdater::cancel() {
    if (const Running operation = _running) {
        operation->cancelled = true;
        end(operation, {}, Cancelled);
    }
}

void QMUpdater::readAnswer(const Running &operation, const platform::Result<QByteArray> &answer) {
    const auto info = answer ? VersionInfo::read(*answer) : answer.error();
    if (!info)
        end(operation, {.info = {}, .error = info.error()}, Failed);
    else if (info->isUpdateFor(QCoreApplication::applicationVersion()))
        end(operation, {*info}, Found);
    else
        end(operation, {}, NoNewVersion);
}

void QMUpdater::download(const VersionInfo &info, const DownloadProgress &progress,
                         const Completion &completion) {
    const Running operation = begin(completion);
    if (!operation)
        return;
    const auto place = NewVersion::makeBeside(_program);
    if (!place)
        return end(operation, {.info = info, .error = place.error()}, Failed);
    const auto goOn = [operation, progress](const QString &sizes, double fraction) {
        return progress(sizes, fraction) || operation->cancelled;
    };
    downloadFile(info.productURL, (*place)->archive(), info.fileSize, goOn,
                 [self = shared_from_this(), operation, result = Result{info, *place}](const auto &done) {
                     if (done)
                         self->checkDownload(operation, result);
                     else
                         self->end(operation, {.info = result.info, .error = done.error()},
                                   done.error().isCancelled() ? Cancelled : Failed);
                 });
}

void QMUpdater::checkDownload(const Running &operation, const Result &download) {
    platform::async([self = shared_from_this(), operation, result = download]() mutable {
        QUrl beside = result.info.productURL;
        beside.setPath(beside.path() + ".sig");
        result.download->setSignature(operation->ask(beside, MostBytesOfAnswer).value_or(QByteArray()));
        const auto program = result.download->unpack(self->_publicKey, result.info.bundleVersion);
        if (!program)
            result = {.info = result.info, .error = program.error()};
        platform::inMainAsync([=] { self->end(operation, result, program ? Found : Failed); });
    });
}

void QMUpdater::startDownload(const VersionInfo &info) {
    const DownloadTask task(tr("Download new version of Velmora Pro"));
    setStatus(tr("Started download"));
    download(info, task.progress(), [self = shared_from_this(), task](const Result &result, Outcome outcome) {
        if (task.end(outcome == Found))
            self->askToInstall(result, nullptr);
        else if (outcome == Failed)
            presentError(result, nullptr);
    });
}

void QMUpdater::askToProceed(const VersionInfo &info, QWidget *window,
                             const std::function<void()> &proceed) const {
    const QString install = tr("Download and install"), page = tr("Go to download page");
    const bool canInstall = NewVersion::canReplace(_program), hasPage = !info.downloadPageURL.isEmpty();
    QStringList buttons = {tr("Cancel")};
    if (hasPage)
        buttons.insert(canInstall ? 1 : 0, page);
    if (canInstall)
        buttons.prepend(install);
    QMErrorPresenter::showInfo(
        {.message = tr("Version %1 of Velmora Pro is available").arg(info.productVersion),
         .description = info.productReleaseNotes,
         .buttons = buttons,
         .icon = QMessageBox::Information,
         .escape = QMErrorPresenter::Answer(QMErrorPresenter::First + int(buttons.indexOf(tr("Cancel"))))},
        window, [=](QMErrorPresenter::Answer answer) {
            const QString chosen = buttons[answer - QMErrorPresenter::First];
            if (chosen == install)
                proceed();
            else if (chosen == page)
                QDesktopServices::openUrl(info.downloadPageURL);
        });
}

void QMUpdater::askToInstall(const Result &download, QWidget *window) {
    QMErrorPresenter::showInfo(
        {.message = tr("Velmora Pro %1 has been downloaded and is ready to be installed")
                        .arg(download.info.productVersion),
         .description = download.info.productReleaseNotes,
         .buttons = {tr("Install now"), tr("Cancel"), tr("Install when I quit the program")},
         .icon = QMessageBox::Information,
         .escape = QMErrorPresenter::Second},
        window, [self = shared_from_this(), download](QMErrorPresenter::Answer answer) {
            if (answer == QMErrorPresenter::First)
                self->installNow(download);
            else if (answer == QMErrorPresenter::Third)
                self->installWhenQuitting(download);
        });
}

void QMUpdater::noNewVersionWithWindow(QWidget *window) {
    QMErrorPresenter::showInfo({.message = tr("No new version available"),
                                .description = tr("Your version of Velmora Pro (%1) is up to date.")
                                                   .arg(QCoreApplication::applicationVersion()),
                                .icon = QMessageBox::Information},
                               window);
}

void QMUpdater::presentError(const Result &result, QWidget *window) {
    QMErrorPresenter::presentError(result.error, window);
}

void QMUpdater::installWhenQuitting(const Result &download) { _toInstall = download; }

/// Quits and installs the new version. If the user decides not to quit, it is installed the next time.
void QMUpdater::installNow(const Result &download) {
    installWhenQuitting(download);
    Documents::shared().closeAll([self = shared_from_this()](bool closed) {
        if (!closed)
            return;
        self->_restarts = true;
        QCoreApplication::quit();
    });
}

/// Starts the program that replaces the old version. It exits successfully as soon as its child process is
/// waiting for the end of this program.
static platform::Result<> startHelper(const QStringList &arguments) {
    const auto helper = platform::ChildTool::find("velmora-updater");
    if (!helper)
        return helper.error();
    QProcess process;
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    process.start(*helper, arguments);
    if (!process.waitForFinished(MillisecondsForHelper) || process.exitCode() != 0)
        return platform::errorWithText(
            QMUpdater::tr("The program that installs the new version did not start."));
    return {};
}

void QMUpdater::install() {
    const auto program = _toInstall.download->unpack(_publicKey, _toInstall.info.bundleVersion);
    const auto started = startHelper({QString::number(QCoreApplication::applicationPid()), _program,
                                      program.value_or(QString()), _restarts ? "restart" : "end"});
    if (program && started)
        _toInstall.download->leave();
    else
        UserDefaults::standard().setValue(FailureKey, program ? started.error().text : program.error().text);
}
