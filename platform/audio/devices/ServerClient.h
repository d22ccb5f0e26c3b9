#pragma once

#include "platform/audio/Devices.h"
#include "platform/audio/devices/ServerObject.h"

namespace platform {

/// A program that is connected to the server.
class ServerClient : public ServerObject {
public:
    ServerClient(pw_registry *registry, uint32_t id, const spa_dict *, std::function<void()> changed);

    AudioProgram program; ///< has no id until the server has described the program

private:
    static void info(void *self, const pw_client_info *info);

    const std::function<void()> _changed;
};

} // namespace platform
