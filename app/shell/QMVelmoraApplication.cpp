#include "app/shell/QMVelmoraApplication.h"

#include "app/shell/Catalogue.h"
#include "app/shell/Preferences.h"
#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskView.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QDesktopServices>
#include <QUrl>
#include <clocale>

using platform::CommandItem;
using platform::CommandTarget;
using platform::UserDefaults;

QMVelmoraApplication::QMVelmoraApplication(int &argc, char **argv) : QApplication(argc, argv) {
    // QApplication has just taken over the desktop's locale: numbers in files keep their point all the same.
    setlocale(LC_NUMERIC, "C");
    setApplicationName("VelmoraPro");
    setApplicationDisplayName("Velmora Pro");
    QMTaskController::setViewMaker(&QMConcreteTaskController::viewForTask);
    setApplicationVersion(VELMORA_VERSION);
    platform::setExceptionHandler(
        [](const QString &reason) { QMErrorPresenter::showMessage(tr("An exception was raised"), reason); });

    importOldPrefs(UserDefaults::standard(), UserDefaults("com.Quillmarsh.VelmoraPro"));
    setupDefaults(UserDefaults::standard());
    installCatalogues();

    _commands.add("performClose:", &QMVelmoraApplication::performClose)
        .add("terminate:", &QMVelmoraApplication::terminate)
        .add("orderFrontStandardAboutPanel:", &QMVelmoraApplication::orderFrontStandardAboutPanel)
        .add("additionalHelp:", &QMVelmoraApplication::additionalHelp)
        .add("toggleShowVolume:", &QMVelmoraApplication::toggleShown)
        .add("toggleShowMarkers:", &QMVelmoraApplication::toggleShown)
        .add("toggleShowStrip:", &QMVelmoraApplication::toggleShown)
        .add("envelopeShowType:", &QMVelmoraApplication::envelopeShowType);
    _mainMenu.emplace(this);
    QMVelmoraController::sharedInstance().setEditor(this);
}

QMVelmoraApplication::~QMVelmoraApplication() { QMVelmoraController::sharedInstance().setEditor(nullptr); }

void QMVelmoraApplication::delegate(const QString &command, CommandTarget *feature) {
    Q_ASSERT(feature->commands().has(command));
    _features.insert(command, feature);
    _commands.add(command, &QMVelmoraApplication::passOn);
}

void QMVelmoraApplication::passOn(const CommandItem &item) {
    CommandTarget *feature = _features[item.command];
    feature->commands().call(*feature, item);
}

/// Commands that show or hide something in all windows, and where that is remembered.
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
    return item.command != "performClose:" || activeWindow();
}

void QMVelmoraApplication::performClose() { activeWindow()->close(); }

/// Asks every window first, and any of them may refuse.
void QMVelmoraApplication::terminate() { quit(); }

void QMVelmoraApplication::orderFrontStandardAboutPanel() {
    QMErrorPresenter::showInfo({.message = applicationDisplayName() + ' ' + applicationVersion(),
                                .description = tr("Audio editor"),
                                .icon = QMessageBox::NoIcon},
                               activeWindow());
}

void QMVelmoraApplication::additionalHelp(const CommandItem &item) {
    const QVariantList resources = UserDefaults::standard().value("QMAdditionalHelpResources").toList();
    const QVariantMap resource = resources.value(item.tag).toMap();
    if (resource["QMType"] == "URL")
        QDesktopServices::openUrl(QUrl(resource["QMLocation"].toString()));
}

void QMVelmoraApplication::toggleShown(const CommandItem &item) {
    const QString key = shownKeys()[item.command];
    UserDefaults::standard().setValue(key, !UserDefaults::standard().boolean(key));
}

void QMVelmoraApplication::envelopeShowType(const CommandItem &item) {
    UserDefaults::standard().setValue("QMShowEnvelope", item.tag);
}

/// There are no documents yet.
std::shared_ptr<QMTrack> QMVelmoraApplication::frontTrack() const { return nullptr; }
std::shared_ptr<QMPlayer> QMVelmoraApplication::frontPlayer() const { return nullptr; }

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
