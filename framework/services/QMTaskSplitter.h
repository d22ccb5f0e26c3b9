#pragma once

#include "framework/services/QMProcessing.h"

#include <memory>
#include <vector>

/// A part of a task: all but its progress is the task's. The task outlives it.
class QMTaskPart : public QMProcessing {
public:
    explicit QMTaskPart(QMProcessing &master) : _master(master) {}

    bool cancelled() const override { return _master.cancelled(); }
    void cancel() override { _master.cancel(); }
    void togglePause() override { _master.togglePause(); }
    bool paused() const override { return _master.paused(); }
    void startIndeterminate() override { _master.startIndeterminate(); }
    void stopIndeterminate() override { _master.stopIndeterminate(); }
    bool canCancel() const override { return _master.canCancel(); }
    void setCanCancel(bool can) override { _master.setCanCancel(can); }
    void setCanPause(bool can) override { _master.setCanPause(can); }
    QString taskName() const override { return _master.taskName(); }
    void setTaskName(const QString &name) override { _master.setTaskName(name); }

protected:
    QMProcessing &master() { return _master; }

private:
    QMProcessing &_master;
};

/// Shares a task out among steps that follow each other: each reports 0 to 1 as if it were the whole.
class QMTaskSplitter : public QMTaskPart {
public:
    QMTaskSplitter(QMProcessing &master, int steps);
    /// Steps as long as these numbers are in proportion.
    QMTaskSplitter(QMProcessing &master, std::vector<double> proportions);

    bool progressTask(double fraction) override;
    void startNextTask() override;

private:
    std::vector<double> _proportions; // of the whole
    double _finished = 0;
    size_t _index = 0;
};
