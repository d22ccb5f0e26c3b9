/*
 * Binds an object of the registry and works out which of its parameters have to be read again.
 */
#include "platform/audio/devices/ServerObject.h"

#include <span>
#include <utility>

namespace platform {

ServerObject::ServerObject(pw_registry *registry, uint32_t id, const char *type, uint32_t version) :
    id(id), _proxy(static_cast<pw_proxy *>(pw_registry_bind(registry, id, type, version, 0))) {}

void ServerObject::readChanged(const spa_param_info *params, uint32_t count,
                               const std::function<void(uint32_t)> &read) {
    for (const spa_param_info &param : std::span(params, count)) {
        // The entry of a new parameter starts at 0, so its first flags count as a change unless
        // they are 0 too. The server also flips a bit in the flags when only the value has
        // changed.
        const bool changed = std::exchange(_seen[param.id], param.flags) != param.flags;
        if (changed && (param.flags & SPA_PARAM_INFO_READ))
            read(param.id);
    }
}

uint32_t idOf(const spa_dict *properties, const char *key) {
    // 0 is a valid id, so a failed conversion can't be recognized by its result.
    bool valid = false;
    const uint32_t id = textOf(properties, key).toUInt(&valid);
    return valid ? id : SPA_ID_INVALID;
}

} // namespace platform
