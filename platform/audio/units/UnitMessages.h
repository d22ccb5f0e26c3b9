#pragma once

#include <QVariantMap>
#include <array>
#include <optional>

/// The messages between the editor and the program `velmora-units`, over sockets that belong to the caller.
/// That program stays in the background and only forks: each child process runs one unit, and gets the
/// request for it as its first message.
namespace platform {

/// The open files that a new process receives, in this order.
struct UnitFiles {
    int socket = -1;                ///< for messages; closing it ends the process
    int sound = -1;                 ///< memory with UnitBlocks
    int toUnit = -1, fromUnit = -1; ///< event files: each wakes the side that waits for sound

    std::array<int, 4> all() const { return {socket, sound, toUnit, fromUnit}; }
};

/// Asks for a process that runs the unit with that URI. Returns false if nobody receives the request.
bool sendUnitRequest(int socket, const QByteArray &uri, const UnitFiles &files);
/// Waits for the next request. Returns no value when there will be no more. The caller has to close the
/// files.
std::optional<std::pair<QByteArray, UnitFiles>> receiveUnitRequest(int socket);

/// Returns false if the other side has ended or no longer reads its messages.
bool sendUnitMessage(int socket, const QVariantMap &message);
/// Waits for a complete message. Returns no value if the other side has ended or sends something malformed.
std::optional<QVariantMap> receiveUnitMessage(int socket);

} // namespace platform
