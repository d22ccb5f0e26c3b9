#include "app/shell/FileCommands.h"

#include "app/shell/Documents.h"
#include "app/shell/RecentFiles.h"
#include "framework/formats/QMSoundFormatManager.h"

#include <QFileDialog>

using platform::CommandItem;
using platform::CommandTable;

FileCommands &FileCommands::shared() {
    static FileCommands commands;
    return commands;
}

const CommandTable &FileCommands::commands() const {
    static const CommandTable table = CommandTable()
                                          .add("newDocument:", &FileCommands::newDocument)
                                          .add("openDocument:", &FileCommands::openDocument)
                                          .add("openRecentDocument:", &FileCommands::openRecentDocument)
                                          .add("clearRecentDocuments:", &FileCommands::clearRecentDocuments);
    return table;
}

bool FileCommands::validate(CommandItem &item) {
    if (item.command == "newDocument:")
        return Documents::shared().maker() != nullptr;
    if (item.command == "clearRecentDocuments:")
        return !recentFiles().isEmpty();
    return true;
}

void FileCommands::newDocument() { Documents::shared().maker()(); }

QString nameFilter(const QString &title, const QStringList &extensions) {
    QStringList patterns;
    for (const QString &extension : extensions)
        patterns << "*." + extension << "*." + extension.toUpper();
    return title + " (" + patterns.join(' ') + ')';
}

QFileDialog *soundsDialog(QWidget *window, const QString &title) {
    auto *dialog = new QFileDialog(window, title, recentFolder());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFiles);
    dialog->setOption(QFileDialog::HideNameFilterDetails);
    dialog->setNameFilters({nameFilter(QFileDialog::tr("Sounds"),
                                       QMSoundFormatManager::sharedInstance().allReadableExtensions()),
                            QFileDialog::tr("All Files") + " (*)"});
    return dialog;
}

/// Offers sounds, and all other files that can be opened as a document.
void FileCommands::openDocument() {
    QFileDialog *dialog = soundsDialog(platform::frontWindow(), QFileDialog::tr("Open"));
    const QStringList all =
        QMSoundFormatManager::sharedInstance().allReadableExtensions() + Documents::shared().extensions();
    dialog->setNameFilters(QStringList(nameFilter(QFileDialog::tr("All Documents"), all)) +
                           dialog->nameFilters());
    QObject::connect(dialog, &QFileDialog::filesSelected, &Documents::shared(), &Documents::open);
    dialog->open();
}

void FileCommands::openRecentDocument(const CommandItem &item) {
    if (const QString path = recentFiles().value(item.tag); !path.isEmpty())
        Documents::shared().open({path});
}

void FileCommands::clearRecentDocuments() { forgetRecentFiles(); }
