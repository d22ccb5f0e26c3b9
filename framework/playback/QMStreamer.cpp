#include "framework/playback/QMStreamer.h"

void QMStreamer::addDelegate(QMStreamerDelegate *delegate) {
    const std::lock_guard lock(_mutex);
    _delegates.push_back(delegate);
}

void QMStreamer::removeDelegate(QMStreamerDelegate *delegate) {
    const std::lock_guard lock(_mutex);
    std::erase(_delegates, delegate);
}

QVariantMap QMStreamer::response() const {
    const std::lock_guard lock(_mutex);
    return _response;
}

void QMStreamer::setResponse(const QVariantMap &response) {
    const std::lock_guard lock(_mutex);
    _response = response;
}
