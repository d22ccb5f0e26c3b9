#pragma once

#include "app/batch/QMBatchProcessor.h"
#include "app/shell/Document.h"
#include "platform/desktop/Settings.h"

#include <QEventLoopLocker>
#include <optional>

class BatchReport;

/// A batch processor, which applies the same processing to files again and again.
class QMBatchProcessorDocument : public Document {
    Q_OBJECT
public:
    static void newBatchProcessor();
    /// Returns null if the file isn't a batch, or if it is damaged. In the latter case, it tells the user.
    static std::shared_ptr<Document> openFile(const QString &path);
    explicit QMBatchProcessorDocument(const QMBatchProcessor &processor = {});

    const QMBatchProcessor &processor() const { return _processor; }
    /// The settings of the batch, as forms show them.
    platform::Settings &settings() { return _settings; }
    void setFormat(const std::shared_ptr<const QMSoundFormat> &format);
    void askForFormatSettings();
    void setActions(const std::vector<std::shared_ptr<QMBatchAction>> &actions);

    /// Processes files and folders in the background, and reports problems. Only one run is possible at a
    /// time.
    void processFiles(const QStringList &paths);
    bool isRunning() const { return _running.has_value(); }

Q_SIGNALS:
    void changed();
    void runningChanged();

protected:
    QWidget *makeWindow() override;
    QList<FileKind> fileKinds(SaveKind kind) const override;
    Writing prepareToWrite(const QString &path, SaveKind kind) override;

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
    /// Exists during a run, which continues if all windows are closed.
    std::optional<QEventLoopLocker> _running;
};
