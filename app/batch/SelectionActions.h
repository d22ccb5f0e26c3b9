#pragma once

#include "framework/effects/QMBatchAction.h"

#include <QCoreApplication>

// Batches begin with all of each sound selected. These actions select something else for those behind them,
// or take what is selected, with the markers in it.

class QMSelectAllAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMSelectAllAction)
public:
    QMSelectAllAction() : QMBatchAction("QMSelectAllAction", tr("Select All")) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
};

/// So many seconds at the start or the end of a sound; all of a shorter one.
class QMSetSelectionAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMSetSelectionAction)
public:
    enum Position { Start, End };

    QMSetSelectionAction() : QMBatchAction("QMSetSelectionAction", tr("Set Selection")) {}
    float duration() const { return _duration; }
    int position() const { return _position; }
    void set(float duration, int position); ///< and names it after that

    bool hasSettings() const override { return true; }
    void doSettings(QWidget *window, const std::function<void()> &changed = {}) override;
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;

    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

private:
    float _duration = 0; ///< seconds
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
