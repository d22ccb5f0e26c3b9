/*
 * Keeps the values of one metadata object as texts that can be looked up by key. property()
 * applies each event to the table and then reports the change.
 */
#include "platform/audio/devices/ServerValues.h"

#include <pipewire/extensions/metadata.h>

namespace platform {

ServerValues::ServerValues(pw_registry *registry, uint32_t id, const spa_dict *properties,
                           std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Metadata, PW_VERSION_METADATA),
    name(textOf(properties, PW_KEY_METADATA_NAME)),
    _changed(std::move(changed)) {
    static constexpr pw_metadata_events Events = {PW_VERSION_METADATA_EVENTS, property};
    listen(Events);
}

int ServerValues::property(void *self, uint32_t subject, const char *key, const char *, const char *value) {
    auto *values = static_cast<ServerValues *>(self);
    // Values may also belong to single objects, such as a stream. Only those of the server as a
    // whole are kept.
    if (subject != PW_ID_CORE)
        return 0;
    // An event without a key clears everything. A removed property has a null value, which is
    // stored as an empty text, the same as value() returns for a missing key.
    if (key)
        values->_values[key] = value;
    else
        values->_values.clear();
    values->_changed();
    return 0;
}

} // namespace platform
