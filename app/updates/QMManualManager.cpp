#include "app/updates/QMManualManager.h"

#include "app/updates/FileDownload.h"
#include "app/updates/VersionInfo.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Errors.h"
#include "platform/base/PropertyList.h"
#include "platform/events/Threads.h"
#include "platform/network/Http.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/system/UserDefaults.h"

#include <QDesktopServices>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <algorithm>

using platform::Result;
using platform::UserDefaults;

static constexpr int64_t MostBytesOfList = 1 << 20;
static constexpr const char *AddressKey = "QMManualsURL";

QMManualManager &QMManualManager::sharedInstance() {
    static QMManualManager manager;
    return manager;
}

const platform::CommandTable &QMManualManager::commands() const {
    static const auto table = platform::CommandTable().add("showHelp:", &QMManualManager::showHelp);
    return table;
}

static QString serverAddress() { return UserDefaults::standard().string(AddressKey); }

/// Returns whether any installed program can show PDF files. Asks their entries, because not all desktops
/// keep the file mimeinfo.cache, which sums them up.
static bool hasViewer() {
    for (const QString &folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation))
        for (QDirIterator entry(folder, {"*.desktop"}, QDir::Files, QDirIterator::Subdirectories);
             entry.hasNext();)
            if (platform::readFile(entry.next()).value_or(QByteArray()).contains("application/pdf"))
                return true;
    return false;
}

bool QMManualManager::validate(platform::CommandItem &item) {
    if (!item.inMenu && !hasViewer())
        return false;
    return !serverAddress().isEmpty() || !scanForManual().path.isEmpty();
}

bool QMManualManager::Manual::isNewerThan(const Manual &other) const {
    const int order = compareVersions(version, other.version);
    return order > 0 || (order == 0 && compareVersions(revision, other.revision) > 0);
}

static QString folderIn(const QString &dataFolder) { return dataFolder + "/VelmoraPro3"; }

/// Returns the versions of the manuals in a folder, which has a list of them.
static QVariantMap manualsIn(const QString &folder) {
    const auto list = platform::readFile(folder + '/' + QMManualManager::tr("manualInfo.plist"));
    return platform::readPropertyList(list.value_or(QByteArray())).value_or(QVariant()).toMap();
}

QMManualManager::Manual QMManualManager::scanForManual() {
    QStringList places = QStandardPaths::standardLocations(QStandardPaths::GenericDataLocation);
    std::ranges::reverse(places); // puts the user's own folder at the end
    places.prepend(QDir::cleanPath(QCoreApplication::applicationDirPath() + "/../share"));
    const QString name = tr("manual.pdf");
    Manual best;
    for (const QString &place : places) {
        const QVariantMap entry = manualsIn(folderIn(place)).value(name).toMap();
        const Manual found = {entry.value("version", "0.0").toString(),
                              entry.value("revision", "1").toString(), folderIn(place) + '/' + name};
        if (QFileInfo(found.path).isReadable() && (best.path.isEmpty() || found.isNewerThan(best)))
            best = found;
    }
    return best;
}

void QMManualManager::showHelp() {
    if (_isDownloading)
        return QMErrorPresenter::showMessage(tr("The manual is currently being downloaded."));
    const Manual found = scanForManual();
    const QString required = UserDefaults::standard().string("QMRequiredManualVersion");
    const bool isOld = compareVersions(found.version, required) < 0;
    if (isOld && !serverAddress().isEmpty()) {
        const bool isMissing = found.path.isEmpty();
        if (QMErrorPresenter::doContinue(isMissing ? tr("Download manual?") : tr("Update manual?"),
                                         isMissing ? tr("The manual is not on this computer yet.")
                                                   : tr("Your manual belongs to an older version.")))
            return installManual();
    }
    if (!found.path.isEmpty())
        launchManualAt(found.path);
}

void QMManualManager::launchManualAt(const QString &path) {
    // The desktop's opener also succeeds if there is no program for the file, and then does nothing.
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)) || !hasViewer())
        QMErrorPresenter::showMessage(tr("The help file could not be opened"),
                                      tr("Install a program that shows PDF files."));
}

/// Reads the server's list. Incomplete entries are skipped.
Result<std::vector<QMManualManager::Offer>> QMManualManager::offersIn(const QByteArray &propertyList) {
    const auto list = platform::readPropertyList(propertyList);
    if (!list)
        return list.error();
    std::vector<Offer> offers;
    for (const QVariant &each : list->toList()) {
        const QVariantMap entry = each.toMap();
        const Offer offer = {{entry["version"].toString(), entry.value("revision", "1").toString()},
                             QUrl(entry["url"].toString()),
                             entry["size"].toLongLong()};
        if (!offer.manual.version.isEmpty() && platform::isHttp(offer.url) && offer.size > 0)
            offers.push_back(offer);
    }
    return offers;
}

void QMManualManager::askServer(const std::function<void(const Result<std::vector<Offer>> &)> &completion) {
    platform::async([url = QUrl(serverAddress()), completion] {
        const auto list = platform::download({url}, MostBytesOfList);
        const auto offers = list ? offersIn(*list) : list.error();
        platform::inMainAsync([=] { completion(offers); });
    });
}

/// Downloads the manual for this program's version, or else the last one of the newer ones.
void QMManualManager::installManual() {
    askServer([this](const Result<std::vector<Offer>> &offers) {
        if (!offers)
            return QMErrorPresenter::showMessage(tr("An error occurred while downloading the manual: "),
                                                 offers.error().text);
        const QString required = UserDefaults::standard().string("QMRequiredManualVersion");
        const Offer *chosen = nullptr;
        for (const Offer &offer : *offers) {
            const int order = compareVersions(offer.manual.version, required);
            if (order >= 0)
                chosen = &offer;
            if (order == 0)
                break;
        }
        if (chosen)
            download(*chosen);
        else
            QMErrorPresenter::showMessage(tr("No recent version of the manual could be found on the server."),
                                          tr("Try again tomorrow."));
    });
}

void QMManualManager::checkForRevision() {
    const Manual installed = scanForManual();
    if (serverAddress().isEmpty() || installed.path.isEmpty())
        return;
    askServer([this, installed](const Result<std::vector<Offer>> &offers) {
        if (!offers || _isDownloading)
            return;
        const auto same = std::ranges::find(*offers, installed.version,
                                            [](const Offer &offer) { return offer.manual.version; });
        if (same == offers->end() || !same->manual.isNewerThan(installed))
            return;
        QMErrorPresenter::showInfo({.message = tr("Update manual?"),
                                    .description = tr("There is a revised manual."),
                                    .buttons = {tr("Yes"), tr("No")},
                                    .icon = QMessageBox::Question},
                                   nullptr, [this, offer = *same](QMErrorPresenter::Answer answer) {
                                       if (answer == QMErrorPresenter::First)
                                           download(offer);
                                   });
    });
}

void QMManualManager::download(const Offer &offer) {
    if (_isDownloading)
        return;
    const Result<QString> file = platform::newTemporaryFile("pdf");
    if (!file)
        return QMErrorPresenter::presentError(file.error());
    const DownloadTask task(tr("Download manual for Velmora Pro"));
    _isDownloading = true;
    const auto finish = [this, offer, task, path = *file](const Result<> &done) {
        _isDownloading = false;
        const bool isThere = task.end(bool(done));
        const Result<> installed = isThere ? install(offer, path) : done;
        QFile::remove(path);
        if (!isThere)
            QMErrorPresenter::presentFailure(done);
        else if (installed)
            showHelp();
        else
            QMErrorPresenter::showMessage(tr("The manual could not be installed."), installed.error().text);
    };
    downloadFile(offer.url, *file, offer.size, task.progress(), finish);
}

/// Installs a manual for this user. The old one is kept until the new one is complete.
Result<> QMManualManager::install(const Offer &offer, const QString &file) {
    const auto content = platform::readFile(file);
    if (!content)
        return content.error();
    if (!content->startsWith("%PDF-") || content->size() != offer.size)
        return platform::errorWithText(tr("The server sent something else than the manual."));
    const QString folder = folderIn(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    QVariantMap manuals = manualsIn(folder);
    manuals[tr("manual.pdf")] =
        QVariantMap{{"version", offer.manual.version}, {"revision", offer.manual.revision}};
    const auto list = platform::writePropertyList(manuals, platform::PropertyListForm::Xml);
    if (!list)
        return list.error();
    Result<> done = platform::createPrivateFolder(folder);
    if (done)
        done = platform::writeFile(folder + '/' + tr("manual.pdf"), *content);
    if (done)
        done = platform::writeFile(folder + '/' + tr("manualInfo.plist"), *list);
    return done;
}
