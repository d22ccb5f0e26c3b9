#pragma once

#include "platform/desktop/DefaultsSettings.h"

#include <QMainWindow>

class FileListView;

/// The window in which the user orders files, and joins them to a new sound. There is only one, and it is
/// empty each time it opens.
class QMJoinFilesController : public QMainWindow {
    Q_OBJECT
public:
    static void joinFiles();
    /// Joins files and opens the result as a new document. Tells the user which files can't be read. Closes
    /// the window if there was no error.
    static void join(const QStringList &paths, QMJoinFilesController *window = nullptr);
    /// Registers a converter for the form, which shows rates as text.
    static void addConverter();

private:
    QMJoinFilesController();
    void addFiles();

    /// The settings in the user defaults. Values that the user hasn't chosen have special numbers.
    class Settings : public platform::DefaultsSettings {
    public:
        QVariant value(const QString &key) const override;
        void setValue(const QString &key, const QVariant &value) override;
    };
    Settings _settings;
    FileListView *_files;
};
