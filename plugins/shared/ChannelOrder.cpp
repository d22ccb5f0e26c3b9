#include "plugins/shared/ChannelOrder.h"

#include <numeric>

std::vector<int> channelsInOgg(int channels) {
    switch (channels) {
    case 3:
        return {0, 2, 1};
    case 5:
        return {0, 2, 1, 3, 4};
    case 6:
        return {0, 2, 1, 5, 3, 4};
    case 7:
        return {0, 2, 1, 6, 5, 3, 4};
    case 8:
        return {0, 2, 1, 7, 5, 6, 3, 4};
    default:
        std::vector<int> same(static_cast<std::size_t>(channels));
        std::iota(same.begin(), same.end(), 0);
        return same;
    }
}
