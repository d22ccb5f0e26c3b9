/*
 * Adds a node of the class Audio/Sink to the PipeWire graph, with one mono input port that carries
 * a fixed latency. The event table holds nothing but its version, so the sound that arrives is not
 * handled.
 */
#include "tests/platform/audio/SlowOutput.h"

#include <array>
#include <spa/param/latency-utils.h>

SlowOutput::SlowOutput(int64_t nanoseconds) : _loop(pw_thread_loop_new("slow", nullptr)) {
    static constexpr pw_filter_events Events = {.version = PW_VERSION_FILTER_EVENTS};
    auto *properties = pw_properties_new(PW_KEY_MEDIA_CLASS, "Audio/Sink", PW_KEY_NODE_NAME, "slow", nullptr);
    _filter = pw_filter_new_simple(pw_thread_loop_get_loop(_loop), "slow", properties, &Events, nullptr);

    // The latency parameter is built inside this array, which has to exist until the port has been
    // added.
    std::array<std::byte, 512> room;
    spa_pod_builder builder;
    spa_pod_builder_init(&builder, room.data(), room.size());
    spa_latency_info latency = {};
    latency.direction = SPA_DIRECTION_INPUT;
    latency.min_ns = latency.max_ns = uint64_t(nanoseconds);
    const spa_pod *parameter = spa_latency_build(&builder, SPA_PARAM_Latency, &latency);
    pw_filter_add_port(_filter, PW_DIRECTION_INPUT, PW_FILTER_PORT_FLAG_MAP_BUFFERS, 0,
                       pw_properties_new(PW_KEY_FORMAT_DSP, "32 bit float mono audio", PW_KEY_AUDIO_CHANNEL,
                                         "MONO", nullptr),
                       &parameter, 1);
    // With PW_FILTER_FLAG_CUSTOM_LATENCY, PipeWire leaves the latency to the filter and does not
    // work one out by itself.
    pw_filter_connect(_filter, pw_filter_flags(PW_FILTER_FLAG_RT_PROCESS | PW_FILTER_FLAG_CUSTOM_LATENCY),
                      nullptr, 0);
    // The thread starts last, so the steps above need no lock.
    pw_thread_loop_start(_loop);
}

SlowOutput::~SlowOutput() {
    // Once the thread has stopped, nothing else uses the filter. The loop goes last, as the filter
    // belongs to it.
    pw_thread_loop_stop(_loop);
    pw_filter_destroy(_filter);
    pw_thread_loop_destroy(_loop);
}
