// Effect units for tests, with typical faults of units. units.ttl describes them.

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <lv2/atom/atom.h>
#include <lv2/core/lv2.h>
#include <lv2/state/state.h>
#include <lv2/urid/urid.h>
#include <vector>

namespace {

struct Unit {
    virtual ~Unit() = default;
    virtual void run(const float *in, float *out, uint32_t frames) = 0;

    float *ports[4] = {};
    const LV2_URID_Map *map = nullptr;

protected:
    float &parameter() const { return *ports[2]; }
};

struct Level : Unit {
    void run(const float *in, float *out, uint32_t frames) override {
        float peak = 0;
        for (uint32_t i = 0; i < frames; i++) {
            out[i] = in[i] * parameter();
            peak = std::max(peak, std::abs(out[i]));
        }
        *ports[3] = peak;
    }
};

/// Reports its latency only after the first block.
struct Late : Unit {
    void run(const float *in, float *out, uint32_t frames) override {
        const auto latency = size_t(parameter());
        *ports[3] = parameter();
        if (waiting.size() < latency)
            waiting.insert(waiting.begin(), latency - waiting.size(), 0);
        waiting.insert(waiting.end(), in, in + frames);
        std::copy_n(waiting.begin(), frames, out);
        waiting.erase(waiting.begin(), waiting.begin() + frames);
    }
    std::vector<float> waiting;
};

/// Stores its level at a certain moment, as state beside its parameters.
struct Keeper : Unit {
    void run(const float *in, float *out, uint32_t frames) override {
        if (*ports[3] > 0)
            learnt = parameter();
        for (uint32_t i = 0; i < frames; i++)
            out[i] = in[i] * learnt;
    }
    LV2_URID key(const char *uri) const { return map->map(map->handle, uri); }
    float learnt = 1;
};

/// Works for a number of frames, and then does something wrong.
struct Faulty : Unit {
    explicit Faulty(void (*fault)(float *out, uint32_t frames)) : fault(fault) {}
    void run(const float *in, float *out, uint32_t frames) override {
        std::copy_n(in, frames, out);
        if (float(done += frames) > parameter())
            fault(out, frames);
    }
    void (*fault)(float *out, uint32_t frames);
    uint64_t done = 0;
};

void crash(float *, uint32_t) { raise(SIGSEGV); }
void leave(float *, uint32_t) { exit(0); }
void hang(float *, uint32_t) {
    for (volatile bool isBusy = true; isBusy;) {}
}
void answerRubbish(float *out, uint32_t frames) { std::fill_n(out, frames, std::nanf("")); }

const void *extensionData(const char *uri) {
    static const LV2_State_Interface state = {
        [](LV2_Handle unit, LV2_State_Store_Function store, LV2_State_Handle handle, uint32_t,
           const LV2_Feature *const *) {
            const auto *keeper = static_cast<const Keeper *>(static_cast<Unit *>(unit));
            return store(handle, keeper->key("urn:test:learnt"), &keeper->learnt, sizeof(float),
                         keeper->key(LV2_ATOM__Float), LV2_STATE_IS_POD | LV2_STATE_IS_PORTABLE);
        },
        [](LV2_Handle unit, LV2_State_Retrieve_Function retrieve, LV2_State_Handle handle, uint32_t,
           const LV2_Feature *const *) {
            auto *keeper = static_cast<Keeper *>(static_cast<Unit *>(unit));
            size_t size;
            uint32_t type, flags;
            if (const void *value = retrieve(handle, keeper->key("urn:test:learnt"), &size, &type, &flags))
                memcpy(&keeper->learnt, value, sizeof(float));
            return LV2_STATE_SUCCESS;
        }};
    return strcmp(uri, LV2_STATE__interface) == 0 ? &state : nullptr;
}

template <class Make> LV2_Handle instantiate(const LV2_Feature *const *features, const Make &make) {
    Unit *unit = make();
    for (; unit && *features; features++)
        if (strcmp((*features)->URI, LV2_URID__map) == 0)
            unit->map = static_cast<const LV2_URID_Map *>((*features)->data);
    return unit;
}

#define UNIT(uri, make, extension)                                                                           \
    {uri,                                                                                                    \
     [](const LV2_Descriptor *, double, const char *, const LV2_Feature *const *features) {                  \
         return instantiate(features, []() -> Unit * { return make; });                                      \
     },                                                                                                      \
     [](LV2_Handle unit, uint32_t port, void *data) {                                                        \
         static_cast<Unit *>(unit)->ports[port] = static_cast<float *>(data);                                \
     },                                                                                                      \
     nullptr,                                                                                                \
     [](LV2_Handle handle, uint32_t frames) {                                                                \
         auto *unit = static_cast<Unit *>(handle);                                                           \
         unit->run(unit->ports[0], unit->ports[1], frames);                                                  \
     },                                                                                                      \
     nullptr,                                                                                                \
     [](LV2_Handle unit) { delete static_cast<Unit *>(unit); },                                              \
     extension}

const LV2_Descriptor units[] = {
    UNIT("urn:test:level", new Level, nullptr),
    UNIT("urn:test:late", new Late, nullptr),
    UNIT("urn:test:keeper", new Keeper, extensionData),
    UNIT("urn:test:crash", new Faulty(crash), nullptr),
    UNIT("urn:test:exit", new Faulty(leave), nullptr),
    UNIT("urn:test:hang", new Faulty(hang), nullptr),
    UNIT("urn:test:rubbish", new Faulty(answerRubbish), nullptr),
    UNIT("urn:test:stillborn", (crash(nullptr, 0), nullptr), nullptr),
    UNIT("urn:test:demanding", new Faulty(crash), nullptr),
};

} // namespace

LV2_SYMBOL_EXPORT const LV2_Descriptor *lv2_descriptor(uint32_t index) {
    return index < std::size(units) ? &units[index] : nullptr;
}
