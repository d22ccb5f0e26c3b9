#pragma once

#include "platform/desktop/Commands.h"

#include <QStringList>

class QFileDialog;
class QWidget;

/// Returns the filter of a file dialog for these extensions. It also has them in capitals, as on files of old
/// systems, since some desktops' dialogs distinguish the two.
QString nameFilter(const QString &title, const QStringList &extensions);

/// Returns a dialog for choosing existing sound files, or any others. It deletes itself when it is closed.
QFileDialog *soundsDialog(QWidget *window, const QString &title);

/// The application's commands New, Open and Open Recent.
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
