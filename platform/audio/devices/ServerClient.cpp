/*
 * Derives the id, name and icon of a program from the properties of its connection. Each event
 * computes all three again and then reports the change.
 */
#include "platform/audio/devices/ServerClient.h"

namespace platform {

ServerClient::ServerClient(pw_registry *registry, uint32_t id, const spa_dict *,
                           std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Client, PW_VERSION_CLIENT), _changed(std::move(changed)) {
    static constexpr pw_client_events Events = {.version = PW_VERSION_CLIENT_EVENTS, .info = info};
    listen(Events);
}

void ServerClient::info(void *self, const pw_client_info *info) {
    auto *client = static_cast<ServerClient *>(self);
    const QString name = textOf(info->props, PW_KEY_APP_NAME);
    const QString binary = textOf(info->props, PW_KEY_APP_PROCESS_BINARY);
    QString &id = client->program.id;
    // Programs in a sandbox may all have the same binary.
    id = textOf(info->props, "pipewire.access.portal.app_id");
    // Without a sandbox, the binary "player" and the name "My Player" give the id "player". If all
    // of these properties are missing, the id stays empty and SoundGraph doesn't list the program.
    if (id.isEmpty())
        id = binary.isEmpty() ? name : binary;
    client->program.name = name.isEmpty() ? id : name;
    client->program.icon = textOf(info->props, PW_KEY_APP_ICON_NAME);
    client->_changed();
}

} // namespace platform
