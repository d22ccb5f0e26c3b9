#pragma once

#include <array>
#include <pipewire/pipewire.h>
#include <spa/monitor/device.h>
#include <vector>

/// A sound card without hardware, which the sound server lists for as long as the object lives. Its only
/// device plays through the port "Speakers" or "Headphones".
class SoundCard {
public:
    SoundCard();
    ~SoundCard();

    /// Returns the number that the server has given to the card.
    uint32_t id() const;

private:
    static int addListener(void *self, spa_hook *hook, const spa_device_events *events, void *data);
    static int sync(void *self, int sequence);
    static int tell(void *self, int sequence, uint32_t id, uint32_t first, uint32_t count, const spa_pod *);
    static int set(void *self, uint32_t id, uint32_t flags, const spa_pod *value);
    void introduce();
    void tellPort(int sequence, uint32_t id, int port);

    int _port = 0;
    std::vector<float> _volumes = {1, 1};
    std::array<spa_param_info, 2> _parameters;
    spa_hook_list _listeners;
    spa_device _device;
    pw_thread_loop *const _loop;
    pw_context *_context;
    pw_core *_core;
    pw_proxy *_proxy;
};
