#pragma once

#include "framework/services/QMProcessing.h"

#include <memory>
#include <vector>

/// A part of a task, with its own progress. All other functions are passed to the task, which must outlive
/// this object.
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

/// Divides a task into consecutive steps. Each step reports its progress from 0 to 1.
class QMTaskSplitter : public QMTaskPart {
public:
    QMTaskSplitter(QMProcessing &master, int steps);
    /// The durations of the steps are proportional to these numbers.
    QMTaskSplitter(QMProcessing &master, std::vector<double> proportions);

    bool progressTask(double fraction) override;
    void startNextTask() override;

private:
    std::vector<double> _proportions; // as parts of the whole
    double _finished = 0;
    size_t _index = 0;
};
