#pragma once

#include <QString>
#include <functional>
#include <map>
#include <pipewire/pipewire.h>

namespace platform {

/// An object of the sound server of which this program wants to hear. Everything in this folder belongs to
/// the server's loop, unless it says otherwise.
class ServerObject {
public:
    ServerObject(pw_registry *registry, uint32_t id, const char *type, uint32_t version);
    ~ServerObject() { pw_proxy_destroy(_proxy); }
    ServerObject(const ServerObject &) = delete;
    ServerObject &operator=(const ServerObject &) = delete;

    const uint32_t id;

protected:
    /// The events get this object as their data.
    template <class Events> void listen(const Events &events) {
        pw_proxy_add_object_listener(_proxy, &_hook, &events, this);
    }

    /// Calls with each kind of parameter that can be read and has changed since the last time.
    void readChanged(const spa_param_info *params, uint32_t count, const std::function<void(uint32_t)> &read);

    template <class Type> Type *proxy() const { return reinterpret_cast<Type *>(_proxy); }

private:
    pw_proxy *const _proxy;
    spa_hook _hook = {};
    std::map<uint32_t, uint32_t> _seen; ///< flags of the parameters
};

/// What a dictionary of the server says; empty when it says nothing.
inline QString textOf(const spa_dict *properties, const char *key) {
    return QString::fromUtf8(spa_dict_lookup(properties, key));
}

/// The same for an id; SPA_ID_INVALID when it says nothing.
uint32_t idOf(const spa_dict *properties, const char *key);

} // namespace platform
