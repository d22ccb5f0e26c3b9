#pragma once

#include "platform/desktop/DefaultsSettings.h"

#include <QMainWindow>

class FileListView;

/// The window in which files are put in order and joined to one new sound. There is one, which begins empty
/// each time that it opens.
class QMJoinFilesController : public QMainWindow {
    Q_OBJECT
public:
    static void joinFiles();
    /// Opens the joined sound as a new document, and tells which files can't be read. The window closes when
    /// all went well.
    static void join(const QStringList &paths, QMJoinFilesController *window = nullptr);
    /// For the form: rates as text.
    static void addConverter();

private:
    QMJoinFilesController();
    void addFiles();

    /// The user defaults. What the user has not chosen is told by a number of its own.
    class Settings : public platform::DefaultsSettings {
    public:
        QVariant value(const QString &key) const override;
        void setValue(const QString &key, const QVariant &value) override;
    };
    Settings _settings;
    FileListView *_files;
};
