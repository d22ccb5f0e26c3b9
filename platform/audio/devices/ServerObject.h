#pragma once

#include <QString>
#include <functional>
#include <map>
#include <pipewire/pipewire.h>

namespace platform {

/// An object of the sound server whose events this program follows. Everything in this folder must be used in
/// the server's loop, unless a comment says otherwise.
class ServerObject {
public:
    ServerObject(pw_registry *registry, uint32_t id, const char *type, uint32_t version);
    ~ServerObject() { pw_proxy_destroy(_proxy); }
    ServerObject(const ServerObject &) = delete;
    ServerObject &operator=(const ServerObject &) = delete;

    const uint32_t id;

protected:
    /// Registers for events. The callbacks get this object as their data.
    template <class Events> void listen(const Events &events) {
        pw_proxy_add_object_listener(_proxy, &_hook, &events, this);
    }

    /// Calls read with each kind of parameter that is readable and has changed since the last call.
    void readChanged(const spa_param_info *params, uint32_t count, const std::function<void(uint32_t)> &read);

    template <class Type> Type *proxy() const { return reinterpret_cast<Type *>(_proxy); }

private:
    pw_proxy *const _proxy;
    spa_hook _hook = {};
    std::map<uint32_t, uint32_t> _seen; ///< the flags of each parameter when it was last read
};

/// Returns a property as text, or an empty text if it is missing.
inline QString textOf(const spa_dict *properties, const char *key) {
    return QString::fromUtf8(spa_dict_lookup(properties, key));
}

/// Returns a property as an id, or SPA_ID_INVALID if it is missing.
uint32_t idOf(const spa_dict *properties, const char *key);

} // namespace platform
