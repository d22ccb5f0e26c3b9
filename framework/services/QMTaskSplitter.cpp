/*
 * Maps the progress of consecutive steps onto the whole task, as the sum of the finished shares
 * and a fraction of the current one.
 */
#include "framework/services/QMTaskSplitter.h"

#include <numeric>

QMTaskSplitter::QMTaskSplitter(QMProcessing &master, int steps) :
    QMTaskSplitter(master, std::vector<double>(size_t(steps), 1.0)) {}

QMTaskSplitter::QMTaskSplitter(QMProcessing &master, std::vector<double> proportions) :
    QMTaskPart(master), _proportions(std::move(proportions)) {
    const double sum = std::accumulate(_proportions.begin(), _proportions.end(), 0.0);
    for (double &proportion : _proportions)
        proportion /= sum;
}

bool QMTaskSplitter::progressTask(double fraction) {
    // With proportions 1 and 3, half of the second step gives 0.25 + 0.5 * 0.75 = 0.625.
    return master().progressTask(_finished + fraction * _proportions[_index]);
}

void QMTaskSplitter::startNextTask() {
    // In the last step, this does nothing.
    if (_index + 1 >= _proportions.size())
        return;
    _finished += _proportions[_index++];
    // A step that forbade cancelling doesn't affect the next one.
    master().setCanCancel(true);
}
