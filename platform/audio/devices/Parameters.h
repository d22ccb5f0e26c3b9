#pragma once

#include <array>
#include <cstddef>
#include <spa/param/props.h>
#include <spa/pod/builder.h>
#include <spa/pod/iter.h>
#include <vector>

namespace platform {

/// Returns the numbers in an array of the server, or an empty list if it holds another type.
template <class Number> std::vector<Number> arrayOf(const spa_pod *pod) {
    if (!pod || !spa_pod_is_array(pod) || SPA_POD_ARRAY_VALUE_SIZE(pod) != sizeof(Number))
        return {};
    const auto *first = static_cast<const Number *>(SPA_POD_ARRAY_VALUES(pod));
    return {first, first + SPA_POD_ARRAY_N_VALUES(pod)};
}

/// Builds a parameter in a buffer of its own.
class ParameterBuilder : public spa_pod_builder {
public:
    ParameterBuilder() { spa_pod_builder_init(this, _room.data(), _room.size()); }

    const spa_pod *volumes(const std::vector<float> &volumes) {
        return static_cast<const spa_pod *>(spa_pod_builder_add_object(
            this, SPA_TYPE_OBJECT_Props, SPA_PARAM_Props, SPA_PROP_channelVolumes,
            SPA_POD_Array(sizeof(float), SPA_TYPE_Float, uint32_t(volumes.size()), volumes.data())));
    }

private:
    std::array<std::byte, 1024> _room;
};

} // namespace platform
