#pragma once

#include "framework/services/QMProcessing.h"

#include <memory>
#include <mutex>
#include <vector>

/// Shares a task out among pieces of work that run side by side, equally: each reports 0 to 1 in its share,
/// and the task shows the sum. Cancelling one cancels all. The task outlives it.
class QMTaskMultiSplitter {
public:
    QMTaskMultiSplitter(QMProcessing &master, int number) : _master(master), _number(number) {}

    /// Any thread gets the share that comes next, which stays the splitter's. Null: all are given out.
    QMProcessing *retrieveNextSlave();

private:
    class Slave;

    QMProcessing &_master;
    const int _number;
    std::mutex _mutex; ///< guards what follows, and what each has done
    double _sum = 0;
    std::vector<std::unique_ptr<QMProcessing>> _slaves;
};
