#include "app/document/QMTrackProxy.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <algorithm>

std::shared_ptr<QMTrack> QMTrackProxy::proxyForTrack(const QMTrack &track, int64_t start, int64_t end) {
    const int64_t offset = track.offset();
    const auto proxy = track.duplicateTrack();
    proxy->sound()->setSelection({start - offset, end - offset});
    proxy->crop();
    const int64_t leadingGap = proxy->offset() - offset;
    proxy->setOffset(std::max<int64_t>(offset - start, 0) + leadingGap);
    return proxy;
}
