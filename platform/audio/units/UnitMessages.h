#pragma once

#include <QVariantMap>
#include <array>
#include <optional>

/// What the editor and the program `velmora-units` say to each other, over sockets whose numbers belong to
/// the caller. That program stays in the background and only makes copies of itself: each runs one unit, and
/// gets the request for it as its first message.
namespace platform {

/// The open files that a new process gets, in this order.
struct UnitFiles {
    int socket = -1;                ///< for messages; who closes it ends the process
    int sound = -1;                 ///< memory with UnitBlocks
    int toUnit = -1, fromUnit = -1; ///< events that wake who waits for sound

    std::array<int, 4> all() const { return {socket, sound, toUnit, fromUnit}; }
};

/// Asks for a process for the unit with that URI. No: nobody listens.
bool sendUnitRequest(int socket, const QByteArray &uri, const UnitFiles &files);
/// Waits for the next one. None: there will be no more. The files are the receiver's to close.
std::optional<std::pair<QByteArray, UnitFiles>> receiveUnitRequest(int socket);

/// No: the other side has gone, or hears nothing any more.
bool sendUnitMessage(int socket, const QVariantMap &message);
/// Waits for a whole message. None: the other side has gone, or says nothing that one can understand.
std::optional<QVariantMap> receiveUnitMessage(int socket);

} // namespace platform
