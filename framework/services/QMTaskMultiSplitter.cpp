#include "framework/services/QMTaskMultiSplitter.h"

#include "framework/services/QMTaskSplitter.h"

#include <numeric>

class QMTaskMultiSplitter::Slave : public QMTaskPart {
public:
    Slave(QMTaskMultiSplitter &splitter, size_t index) :
        QMTaskPart(splitter._master), _splitter(splitter), _index(index) {}

    bool progressTask(double fraction) override {
        std::unique_lock lock(_splitter._mutex);
        std::vector<double> &done = _splitter._done;
        done[_index] = fraction;
        const double sum = std::accumulate(done.begin(), done.end(), 0.0);
        const auto number = double(done.size());
        lock.unlock(); // a pause holds the worker up there
        return master().progressTask(sum / number);
    }
    // The others can still tell.
    void startIndeterminate() override {}
    void stopIndeterminate() override {}

private:
    QMTaskMultiSplitter &_splitter;
    const size_t _index;
};

QMProcessing *QMTaskMultiSplitter::retrieveNextSlave() {
    const std::lock_guard lock(_mutex);
    if (_slaves.size() == _done.size())
        return nullptr;
    _slaves.push_back(std::make_unique<Slave>(*this, _slaves.size()));
    return _slaves.back().get();
}
