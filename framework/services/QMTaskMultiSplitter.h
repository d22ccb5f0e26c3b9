#pragma once

#include "framework/services/QMProcessing.h"

#include <memory>
#include <mutex>
#include <vector>

/// Divides a task into equal parts that run in parallel. Each part reports its progress from 0 to 1, and the
/// task shows the sum. Cancelling one part cancels all. The task must outlive this object.
class QMTaskMultiSplitter {
public:
    QMTaskMultiSplitter(QMProcessing &master, int number) : _master(master), _number(number) {}

    /// Returns the next part, which this object owns, or null if there are no more. Thread-safe.
    QMProcessing *retrieveNextSlave();

private:
    class Slave;

    QMProcessing &_master;
    const int _number;
    std::mutex _mutex; ///< guards the following members, and the progress of each part
    double _sum = 0;
    std::vector<std::unique_ptr<QMProcessing>> _slaves;
};
