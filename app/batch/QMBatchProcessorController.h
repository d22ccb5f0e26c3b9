#pragma once

#include "platform/desktop/Commands.h"

#include <QMainWindow>
#include <memory>

class ActionListView;
class QMBatchProcessorDocument;
class QMBatchAction;
class QMProcessorField;

namespace platform {
class Binder;
}

/// The window of a batch. The user defines the processing once, and then drops files.
class QMBatchProcessorController : public QMainWindow, public platform::CommandTarget {
    Q_OBJECT
public:
    explicit QMBatchProcessorController(const std::shared_ptr<QMBatchProcessorDocument> &document);
    ~QMBatchProcessorController() override;

    /// Takes over text that is still being typed, unless it is invalid.
    void commitEditing();

    const platform::CommandTable &commands() const override;
    platform::CommandTarget *nextTarget() const override;

private:
    void prepareActions();
    void add(const std::shared_ptr<QMBatchAction> &action);
    void changeSettings();
    void prepareFormats();
    void showActions();
    void showOutput();
    void showTitle();
    QString textAboutOriginals() const;

    const std::shared_ptr<QMBatchProcessorDocument> _document;
    platform::Binder *_binder;
    ActionListView *_actions;
    QMProcessorField *_field;
};
