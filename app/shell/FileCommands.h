#pragma once

#include "platform/desktop/Commands.h"

#include <QStringList>

class QFileDialog;
class QWidget;

/// What a file dialog offers for these extensions. Files of old systems have them in capitals, and some
/// desktops' dialogs tell the two apart.
QString nameFilter(const QString &title, const QStringList &extensions);

/// A dialog for existing files that are sounds, or any, which goes when it is closed.
QFileDialog *soundsDialog(QWidget *window, const QString &title);

/// New, Open and Open Recent: commands of the application.
class FileCommands : public platform::CommandTarget {
public:
    static FileCommands &shared();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void newDocument();
    void openDocument();
    void openRecentDocument(const platform::CommandItem &item);
    void clearRecentDocuments();
};
