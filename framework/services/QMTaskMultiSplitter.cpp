#include "framework/services/QMTaskMultiSplitter.h"

#include "framework/services/QMTaskSplitter.h"

#include <utility>

class QMTaskMultiSplitter::Slave : public QMTaskPart {
public:
    explicit Slave(QMTaskMultiSplitter &splitter) : QMTaskPart(splitter._master), _splitter(splitter) {}

    bool progressTask(double fraction) override {
        std::unique_lock lock(_splitter._mutex);
        _splitter._sum += fraction - std::exchange(_done, fraction);
        const double sum = _splitter._sum;
        lock.unlock(); // a pause blocks the worker in the next call
        return master().progressTask(sum / _splitter._number);
    }
    // Ignored, because the progress of the other parts is still known.
    void startIndeterminate() override {}
    void stopIndeterminate() override {}

private:
    QMTaskMultiSplitter &_splitter;
    double _done = 0;
};

QMProcessing *QMTaskMultiSplitter::retrieveNextSlave() {
    const std::lock_guard lock(_mutex);
    if (int(_slaves.size()) == _number)
        return nullptr;
    _slaves.push_back(std::make_unique<Slave>(*this));
    return _slaves.back().get();
}
