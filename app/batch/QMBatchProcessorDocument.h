#pragma once

#include "app/batch/QMBatchProcessor.h"
#include "app/shell/Document.h"
#include "platform/desktop/Settings.h"

#include <QEventLoopLocker>
#include <optional>

class BatchReport;

/// A batch processor: what the user wants to have done with files, again and again.
class QMBatchProcessorDocument : public Document {
    Q_OBJECT
public:
    static void newBatchProcessor();
    /// Null: it is no batch's file, or damaged, of which the user is told.
    static std::shared_ptr<Document> openFile(const QString &path);
    explicit QMBatchProcessorDocument(const QMBatchProcessor &processor = {});

    const QMBatchProcessor &processor() const { return _processor; }
    /// What forms show of it.
    platform::Settings &settings() { return _settings; }
    void setFormat(const std::shared_ptr<const QMSoundFormat> &format);
    void askForFormatSettings();
    void setActions(const std::vector<std::shared_ptr<QMBatchAction>> &actions);

    /// Works on files and folders in the background, and tells what went wrong. One run at a time.
    void processFiles(const QStringList &paths);
    bool isRunning() const { return _running.has_value(); }

Q_SIGNALS:
    void changed();
    void runningChanged();

protected:
    QWidget *makeWindow() override;
    QList<FileKind> fileKinds(SaveKind kind) const override;
    Writing writing(const QString &path, SaveKind kind) override;

private:
    class Settings : public platform::Settings {
    public:
        explicit Settings(QMBatchProcessorDocument &document) : _document(document) {}
        QVariant value(const QString &key) const override;
        void setValue(const QString &key, const QVariant &value) override;

    private:
        QMBatchProcessorDocument &_document;
    };
    void noteEdit();
    void finishRun(const BatchReport &report);

    QMBatchProcessor _processor;
    Settings _settings;
    std::optional<QEventLoopLocker> _running; ///< a run, which goes on when all windows are closed
};
