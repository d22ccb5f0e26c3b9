#pragma once

#include "framework/effects/QMBatchAction.h"

#include <QCoreApplication>

// At the beginning of a batch, the whole sound is selected. These actions change the selection for the
// following ones, or crop or delete it, including its markers.

class QMSelectAllAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMSelectAllAction)
public:
    QMSelectAllAction() : QMBatchAction("QMSelectAllAction", tr("Select All")) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
};

/// Selects some seconds at the start or the end of a sound, or all of a shorter one.
class QMSetSelectionAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMSetSelectionAction)
public:
    enum Position { Start, End };

    QMSetSelectionAction() : QMBatchAction("QMSetSelectionAction", tr("Set Selection")) {}
    float duration() const { return _duration; }
    int position() const { return _position; }
    void set(float duration, int position); ///< also changes the action's name accordingly

    bool hasSettings() const override { return true; }
    void doSettings(QWidget *window, const std::function<void()> &changed = {}) override;
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;

    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

private:
    float _duration = 0; ///< in seconds
    int _position = Start;
};

class QMCropAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMCropAction)
public:
    QMCropAction() : QMBatchAction("QMCropAction", tr("Crop Selection")) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
};

class QMDeleteAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMDeleteAction)
public:
    QMDeleteAction() : QMBatchAction("QMDeleteAction", tr("Delete Selection")) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
};
