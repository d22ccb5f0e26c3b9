/*
 * Transfers requests and messages between two processes through sockets. A request is a single
 * packet with a URI as its data and four open files attached. Later messages are maps in CBOR,
 * each preceded by its size in four bytes, because a stream socket doesn't keep the borders
 * between messages. moveAll() serves both directions of these.
 */
#include "platform/audio/units/UnitMessages.h"

#include <QCborValue>
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {

/// No unit has settings of that size, so the other side must be malfunctioning.
static constexpr uint32_t MostBytes = 256 << 20;
static constexpr size_t LongestUri = 4096;

union FilesRoom {
    cmsghdr header; // for correct alignment
    char bytes[CMSG_SPACE(sizeof(std::array<int, 4>))];
};

bool sendUnitRequest(int socket, const QByteArray &uri, const UnitFiles &files) {
    // The files travel without names, so receiveUnitRequest() has to assign them in the order of
    // UnitFiles::all().
    const std::array<int, 4> numbers = files.all();
    FilesRoom room = {};
    iovec text = {const_cast<char *>(uri.data()), size_t(uri.size())};
    msghdr message = {};
    message.msg_iov = &text;
    message.msg_iovlen = 1;
    message.msg_control = room.bytes;
    message.msg_controllen = sizeof room.bytes;
    cmsghdr *const header = CMSG_FIRSTHDR(&message);
    header->cmsg_level = SOL_SOCKET;
    header->cmsg_type = SCM_RIGHTS;
    header->cmsg_len = CMSG_LEN(sizeof numbers);
    memcpy(CMSG_DATA(header), numbers.data(), sizeof numbers);
    return sendmsg(socket, &message, MSG_NOSIGNAL) == ssize_t(uri.size());
}

std::optional<std::pair<QByteArray, UnitFiles>> receiveUnitRequest(int socket) {
    QByteArray uri(LongestUri, Qt::Uninitialized);
    FilesRoom room = {};
    iovec text = {uri.data(), LongestUri};
    msghdr message = {};
    message.msg_iov = &text;
    message.msg_iovlen = 1;
    message.msg_control = room.bytes;
    message.msg_controllen = sizeof room.bytes;
    ssize_t size;
    // A size of 0 means that the other side has closed its socket. A request therefore needs at
    // least one byte, which the zero byte that UnitProcess appends to the URI ensures.
    while ((size = recvmsg(socket, &message, MSG_CMSG_CLOEXEC)) < 0 && errno == EINTR) {}
    const cmsghdr *const header = CMSG_FIRSTHDR(&message);
    std::array<int, 4> numbers;
    if (size <= 0 || !header || header->cmsg_len != CMSG_LEN(sizeof numbers))
        return {};
    memcpy(numbers.data(), CMSG_DATA(header), sizeof numbers);
    // Cuts the buffer to the received bytes; a zero byte sent at the end remains part of the
    // result.
    uri.truncate(size);
    return std::pair(uri, UnitFiles{numbers[0], numbers[1], numbers[2], numbers[3]});
}

/// Repeats a call until all bytes have been transferred.
template <class Call> static bool moveAll(char *bytes, size_t size, const Call &call) {
    while (size > 0) {
        const ssize_t moved = call(bytes, size);
        // An interrupted call is repeated, but a timeout set on the socket counts as a failure. If
        // 4 of 10 bytes were moved, the next call gets the remaining 6.
        if (moved == 0 || (moved < 0 && errno != EINTR))
            return false;
        bytes += std::max<ssize_t>(moved, 0);
        size -= size_t(std::max<ssize_t>(moved, 0));
    }
    return true;
}

bool sendUnitMessage(int socket, const QVariantMap &message) {
    QByteArray bytes = QCborValue::fromVariant(message).toCbor();
    // In the byte order of the machine, which both sides share.
    const auto size = uint32_t(bytes.size());
    bytes.prepend(reinterpret_cast<const char *>(&size), sizeof size);
    return moveAll(bytes.data(), size_t(bytes.size()),
                   [&](char *from, size_t count) { return send(socket, from, count, MSG_NOSIGNAL); });
}

std::optional<QVariantMap> receiveUnitMessage(int socket) {
    const auto take = [&](char *to, size_t count) { return recv(socket, to, count, 0); };
    uint32_t size = 0;
    // The size is checked before memory is allocated for it.
    if (!moveAll(reinterpret_cast<char *>(&size), sizeof size, take) || size > MostBytes)
        return {};
    QByteArray bytes(size, Qt::Uninitialized);
    if (!moveAll(bytes.data(), size, take))
        return {};
    // Content that isn't a map gives an empty map, not a missing value.
    return QCborValue::fromCbor(bytes).toVariant().toMap();
}

} // namespace platform
