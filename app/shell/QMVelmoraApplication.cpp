#include "app/shell/QMVelmoraApplication.h"

#include "app/shell/About.h"
#include "app/shell/Catalogue.h"
#include "app/shell/Document.h"
#include "app/shell/Documents.h"
#include "app/shell/FileCommands.h"
#include "app/shell/Preferences.h"
#include "app/shell/RecentFiles.h"
#include "app/shell/StartWindow.h"
#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskView.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/FileDialogs.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/OutlinedStyle.h"
#include "platform/desktop/OwnViews.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <QDesktopServices>
#include <QFile>
#include <QFileInfo>
#include <QIcon>
#include <QStandardPaths>
#include <QUrl>
#include <QWindow>
#include <algorithm>
#include <clocale>

using platform::CommandItem;
using platform::CommandTarget;
using platform::UserDefaults;

static constexpr double SecondsToWelcome = 5;

QMVelmoraApplication::QMVelmoraApplication(int &argc, char **argv) : QApplication(argc, argv) {
    // QApplication has just adopted the desktop's locale, but numbers in files always have a decimal point.
    setlocale(LC_NUMERIC, "C");
    setApplicationName("VelmoraPro");
    setApplicationDisplayName("Velmora Pro");
    platform::OutlinedStyle::installIfNeeded();
    platform::Appearance::shared();
    platform::announceOwnViews();
    platform::arrangeFileDialogs();
    platform::placeNewWindows();
    QMTaskController::setViewMaker(&QMConcreteTaskController::viewForTask);
    setApplicationVersion(VELMORA_VERSION);
    setDesktopFileName("velmora-pro");
    setWindowIcon(platform::tintedIcon(":/icons/velmora-pro.svg"));
    platform::setExceptionHandler(
        [](const QString &reason) { QMErrorPresenter::showMessage(tr("An exception was raised"), reason); });

    importOldPrefs(UserDefaults::standard(), UserDefaults("com.Quillmarsh.VelmoraPro"));
    setupDefaults(UserDefaults::standard());
    installCatalogues();

    _commands.add("performClose:", &QMVelmoraApplication::performClose)
        .add("terminate:", &QMVelmoraApplication::terminate)
        .add("orderFrontStandardAboutPanel:", &QMVelmoraApplication::orderFrontStandardAboutPanel)
        .add("showActivity:", &QMVelmoraApplication::showActivity)
        .add("additionalHelp:", &QMVelmoraApplication::additionalHelp)
        .add("toggleShowVolume:", &QMVelmoraApplication::toggleShown)
        .add("toggleShowMarkers:", &QMVelmoraApplication::toggleShown)
        .add("toggleShowStrip:", &QMVelmoraApplication::toggleShown)
        .add("envelopeShowType:", &QMVelmoraApplication::envelopeShowType);
    FileCommands &files = FileCommands::shared();
    for (const char *command :
         {"newDocument:", "openDocument:", "openRecentDocument:", "clearRecentDocuments:"})
        delegate(command, &files);
    _mainMenu.emplace(this);
    showRecentFilesIn(_mainMenu->menuForTag(MainMenu::OpenRecent));
    connect(&Documents::shared(), &Documents::changed, this, &QMVelmoraApplication::followDocuments);
    connect(this, &QGuiApplication::focusWindowChanged, this, &QMVelmoraApplication::lendKeys);
    connect(this, &QGuiApplication::commitDataRequest, this, &QMVelmoraApplication::endSession,
            Qt::DirectConnection);
    QMVelmoraController::sharedInstance().setEditor(this);
}

QMVelmoraApplication::~QMVelmoraApplication() {
    for (const auto &document : std::vector(Documents::shared().all()))
        document->close(); // the window can't outlive the application
    QMVelmoraController::sharedInstance().setEditor(nullptr);
}

void QMVelmoraApplication::delegate(const QString &command, CommandTarget *feature) {
    Q_ASSERT(feature->commands().has(command));
    _features.insert(command, feature);
    _commands.add(command, &QMVelmoraApplication::passOn);
}

void QMVelmoraApplication::passOn(const CommandItem &item) {
    CommandTarget *feature = _features[item.command];
    feature->commands().call(*feature, item);
}

/// Returns the commands that show or hide something in all windows, with the settings that remember it.
static const QHash<QString, QString> &shownKeys() {
    static const QHash<QString, QString> keys = {{"toggleShowVolume:", "QMShowVolumes"},
                                                 {"toggleShowMarkers:", "QMShowMarkers"},
                                                 {"toggleShowStrip:", "QMShowStrip"}};
    return keys;
}

bool QMVelmoraApplication::validate(CommandItem &item) {
    if (CommandTarget *feature = _features.value(item.command))
        return feature->validate(item);
    if (const QString key = shownKeys().value(item.command); !key.isEmpty())
        item.checked = UserDefaults::standard().boolean(key);
    if (item.command == "envelopeShowType:")
        item.checked = UserDefaults::standard().integer("QMShowEnvelope") == item.tag;
    if (item.command == "showActivity:")
        return QMConcreteTaskController::sharedWindow();
    return item.command != "performClose:" || activeWindow();
}

/// Gives the menus' keys to windows without menus, such as palettes and the preferences. Dialogs keep theirs.
void QMVelmoraApplication::lendKeys() const {
    QWidget *window = activeWindow();
    if (window && !window->isModal() && window->windowType() != Qt::Popup && !window->findChild<QMenuBar *>())
        _mainMenu->showIn(window);
}

void QMVelmoraApplication::performClose() { activeWindow()->close(); }

void QMVelmoraApplication::terminate() { quit(); }

bool QMVelmoraApplication::event(QEvent *event) {
    const bool mayQuit = _isQuitting || (!_quitGuard && Documents::shared().all().empty());
    if (event->type() != QEvent::Quit || mayQuit)
        return QApplication::event(event); // Qt asks the remaining windows
    event->ignore();
    if (std::exchange(_isAsked, true)) // closing the last window asks to quit as well
        return true;
    askToQuit([this](bool mayQuit) {
        _isAsked = false;
        _isQuitting = mayQuit;
        if (mayQuit)
            quit();
        _isQuitting = false;
    });
    return true;
}

void QMVelmoraApplication::askToQuit(const QuitGuard::Answer &mayQuit) {
    const auto askDocuments = [this, mayQuit](bool may) {
        if (!may)
            return mayQuit(false);
        Documents::shared().closeAll([this, mayQuit](bool closed) {
            if (closed && _quitGuard && _quitGuard->holdsQuit()) // such work has begun meanwhile
                askToQuit(mayQuit);
            else
                mayQuit(closed);
        });
    };
    if (_quitGuard)
        _quitGuard->askToQuit(askDocuments);
    else
        askDocuments(true);
}

/// Asks the user before the session ends. The desktop waits for the answer.
void QMVelmoraApplication::endSession(QSessionManager &session) {
    const bool isSafe = std::ranges::none_of(Documents::shared().all(), &Document::isEdited) &&
                        !(_quitGuard && _quitGuard->holdsQuit());
    if (isSafe || !session.allowsInteraction())
        return;
    // Once the user has chosen to log out, GNOME ends the session as soon as anything is released that the
    // desktop was asked to prevent, such as sleep during a recording.
    const platform::Completion answered;
    platform::holdBack(answered);
    const QWidget *const dialog = activeModalWidget(); // stays open
    std::optional<bool> mayEnd;
    askToQuit([&mayEnd](bool may) { mayEnd = may; });
    while (!mayEnd) {
        processEvents(QEventLoop::WaitForMoreEvents);
        // The user may also have cancelled in a dialog of the desktop.
        QWidget *question = activeModalWidget();
        if (question && question != dialog && !session.allowsInteraction())
            question->close();
    }
    if (!*mayEnd)
        session.cancel(); // without release(), which GNOME would take for consent
    // Qt passes on the answer when this function returns.
    platform::inMainAfter(0, [answered] { answered.finish(); });
}

void QMVelmoraApplication::followDocuments() {
    for (const auto &document : Documents::shared().all())
        connect(document.get(), &Document::editedChanged, this, &QMVelmoraApplication::guardSession,
                Qt::UniqueConnection);
    guardSession();
}

/// Tells the desktop about unsaved documents if it has no session manager, which would call endSession.
void QMVelmoraApplication::guardSession() {
    if (std::ranges::none_of(Documents::shared().all(), &Document::isEdited))
        _unsaved.reset();
    else if (!_unsaved && sessionId().isEmpty())
        _unsaved.emplace(tr("There are unsaved documents."));
}

void QMVelmoraApplication::open(const QStringList &files) {
    if (!files.isEmpty()) {
        Documents::shared().open(files);
        return;
    }
    const auto &documents = Documents::shared().all();
    QWidget *front = platform::frontWindow();
    // A planned recording opens behind all windows, so it may not have been in front yet.
    if (!front && !documents.empty())
        front = documents.back()->window();
    if (front) {
        platform::bringToFront(*front);
        return;
    }
    if (UserDefaults::standard().integer("QMNoUntitledSound") == 0)
        platform::perform({.command = "newDocument:"});
    if (std::ranges::none_of(documents, &Document::window))
        (new StartWindow)->show();
}

void QMVelmoraApplication::welcome() {
    Q_EMIT started();
    if (UserDefaults::standard().integer("QMLastOpened") != 0)
        return;
    platform::inMainAfter(SecondsToWelcome, [] {
        if (platform::perform({.command = "showHelp:", .inMenu = false}) == platform::CommandState::Enabled)
            UserDefaults::standard().setValue("QMLastOpened", 1);
    });
}

void QMVelmoraApplication::openResource(const QString &name, const QString &extension) {
    const QString fileName = QFileInfo(name).fileName() + '.' + extension;
    QFile resource(":/" + fileName);
    if (!resource.open(QFile::ReadOnly))
        return;
    // Other programs can't read the resources, so the file is copied to a folder.
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/Resources";
    const QString copy = folder + '/' + fileName;
    platform::Result<> written = platform::createPrivateFolder(folder);
    if (written)
        written = platform::writeFile(copy, resource.readAll());
    if (written)
        QDesktopServices::openUrl(QUrl::fromLocalFile(copy));
    else
        QMErrorPresenter::presentError(written.error(), activeWindow());
}

void QMVelmoraApplication::orderFrontStandardAboutPanel() { showAbout(activeWindow()); }

void QMVelmoraApplication::showActivity() {
    QMConcreteTaskController *window = QMConcreteTaskController::sharedWindow();
    window->show();
    window->raise();
    window->activateWindow();
}

void QMVelmoraApplication::additionalHelp(const CommandItem &item) {
    const QVariantList resources = UserDefaults::standard().value("QMAdditionalHelpResources").toList();
    const QVariantMap resource = resources.value(item.tag).toMap();
    if (resource["QMType"] == "URL")
        QDesktopServices::openUrl(QUrl(resource["QMLocation"].toString()));
    else if (resource["QMType"] == "Resource")
        openResource(resource["QMName"].toString(), resource["QMExtension"].toString());
}

void QMVelmoraApplication::toggleShown(const CommandItem &item) {
    const QString key = shownKeys()[item.command];
    UserDefaults::standard().setValue(key, !UserDefaults::standard().boolean(key));
}

void QMVelmoraApplication::envelopeShowType(const CommandItem &item) {
    UserDefaults::standard().setValue("QMShowEnvelope", item.tag);
}

std::shared_ptr<QMTrack> QMVelmoraApplication::frontTrack() const {
    const auto document = Documents::shared().current();
    return document ? document->currentTrack() : nullptr;
}

std::shared_ptr<QMPlayer> QMVelmoraApplication::frontPlayer() const {
    const auto document = Documents::shared().current();
    return document ? document->player() : nullptr;
}

QAction *QMVelmoraApplication::createMenuItem(uint32_t place, const QString &title, const QString &command,
                                              CommandTarget *target) {
    return _mainMenu->createMenuItem(place, title, command, target);
}

bool QMVelmoraApplication::notify(QObject *receiver, QEvent *event) {
    try {
        return QApplication::notify(receiver, event);
    } catch (...) {
        platform::reportException();
        return false;
    }
}

#include "moc_QMVelmoraApplication.cpp"
