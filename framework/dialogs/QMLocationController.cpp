#include "framework/dialogs/QMLocationController.h"

#include "platform/base/Text.h"
#include "platform/desktop/Forms.h"
#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QKeyEvent>
#include <QStandardPaths>
#include <QStyle>
#include <algorithm>

static constexpr auto Favourites = "QMLocationsList"; // a list with the oldest first
static constexpr int MostFavourites = 5;

/// The data of the last entries, which aren't folders.
enum Command { Other = 1, Clear };

static void addFormClass() { platform::addFormClass<QMLocationController>("QMLocationController"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

static QStringList favourites() {
    return platform::UserDefaults::standard().value(Favourites).toStringList();
}

static void addFavourite(const QString &path) {
    QStringList paths = favourites();
    paths.removeAll(path);
    paths += path;
    if (paths.size() > MostFavourites)
        paths.removeFirst();
    platform::UserDefaults::standard().setValue(Favourites, paths);
}

/// Returns whether a folder exists. Folders on a mounted server are assumed to exist, because a server that
/// doesn't answer would block the window.
static bool isThere(const QString &path) {
    const QString mount = platform::volumePath(path);
    const QList<platform::Volume> volumes = platform::mountedVolumes();
    const bool isFar = std::ranges::any_of(
        volumes, [&](const platform::Volume &volume) { return volume.path == mount && !volume.local; });
    return isFar || QFileInfo(path).isDir();
}

namespace {
struct Folder {
    QString path, icon;
};
} // namespace

static QList<Folder> standardFolders() {
    const auto usual = [](QStandardPaths::StandardLocation kind) {
        return QDir::cleanPath(QStandardPaths::writableLocation(kind));
    };
    QList<Folder> folders;
    for (const Folder &folder : {Folder{usual(QStandardPaths::MusicLocation), "folder-music"},
                                 Folder{usual(QStandardPaths::DesktopLocation), "user-desktop"},
                                 Folder{usual(QStandardPaths::DocumentsLocation), "folder-documents"},
                                 Folder{QDir::homePath(), "user-home"}}) {
        const auto isSame = [&](const Folder &other) { return other.path == folder.path; };
        if (isThere(folder.path) && std::ranges::none_of(folders, isSame))
            folders += folder;
    }
    return folders;
}

QMLocationController::QMLocationController(QWidget *parent) : QComboBox(parent) {
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(16);
    connect(this, &QComboBox::activated, this, &QMLocationController::take);
    setLocation({});
}

void QMLocationController::setOriginal(const QString &title) {
    _original = title;
    setLocation({});
}

void QMLocationController::setLocation(const QString &path) {
    if (!path.isEmpty())
        _location = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    else if (_original.isEmpty())
        _location = standardFolders().value(0).path;
    else
        _location.clear();
    fill();
}

void QMLocationController::addFolder(const QString &path, const QString &iconName) {
    const QString name = QFileInfo(path).fileName();
    const QIcon plain = QIcon::fromTheme("folder", style()->standardIcon(QStyle::SP_DirIcon));
    addItem(QIcon::fromTheme(iconName, plain), name.isEmpty() ? path : name, path);
    setItemData(count() - 1, path, Qt::ToolTipRole);
}

void QMLocationController::fill() {
    clear();
    if (!_original.isEmpty()) {
        addItem(_original, QString());
        insertSeparator(count());
    }
    for (const Folder &folder : standardFolders())
        addFolder(folder.path, folder.icon);
    insertSeparator(count());
    const bool isMissing = !_location.isEmpty() && !isThere(_location);
    if (findData(_location) < 0 && !isMissing)
        addFavourite(_location);
    for (const QString &path : favourites())
        if (findData(path) < 0 && isThere(path))
            addFolder(path, "folder");
    if (isMissing) {
        addFolder(_location, "dialog-warning");
        setItemText(count() - 1, tr("%1 (missing)").arg(itemText(count() - 1)));
    }
    addItem(tr("Other..."), Other);
    addItem(tr("Clear Favorites"), Clear);
    setCurrentIndex(findData(_location));
    setToolTip(platform::asToolTip(_location));
}

/// Updates the list: folders may have disappeared, and other lists may have new favourites.
void QMLocationController::showPopup() {
    fill();
    QComboBox::showPopup();
}

void QMLocationController::take(int index) {
    const QVariant chosen = itemData(index);
    if (chosen.typeId() == QMetaType::QString)
        return choose(chosen.toString());
    if (chosen == Clear)
        platform::UserDefaults::standard().setValue(Favourites, {});
    fill();
    if (chosen == Other)
        chooseOther();
}

void QMLocationController::choose(const QString &path) {
    setLocation(path);
    if (enter)
        enter(_location);
}

void QMLocationController::chooseOther() {
    auto *dialog = new QFileDialog(window(), tr("Choose a Folder"), _location);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    connect(dialog, &QFileDialog::fileSelected, this, &QMLocationController::choose);
    dialog->open();
}

void QMLocationController::keyPressEvent(QKeyEvent *event) {
    const int key = event->key();
    if (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_Space || key == Qt::Key_F4)
        showPopup();
    else
        event->ignore();
}

void QMLocationController::wheelEvent(QWheelEvent *event) { event->ignore(); }

#include "moc_QMLocationController.cpp"
