#include "tests/support/WebServer.h"

#include <algorithm>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <optional>
#include <sys/socket.h>
#include <unistd.h>

// Calls are repeated that the end of another program has interrupted.

namespace {

bool send(int client, const QByteArray &bytes) {
    for (qsizetype sent = 0; sent < bytes.size();) {
        const ssize_t count = TEMP_FAILURE_RETRY(
            ::send(client, bytes.constData() + sent, size_t(bytes.size() - sent), MSG_NOSIGNAL));
        if (count <= 0)
            return false;
        sent += count;
    }
    return true;
}

bool sendCrumbs(int client, const QByteArray &bytes) {
    int size = 1;
    for (qsizetype sent = 0; sent < bytes.size(); sent += size, size = size % 7 + 1) {
        if (!send(client, bytes.mid(sent, size)))
            return false;
    }
    return true;
}

/// Returns no value if the client has closed the connection.
std::optional<WebServer::Request> readRequest(int client) {
    QByteArray bytes;
    qsizetype end = -1, length = 0;
    WebServer::Request request;
    while (end < 0 || bytes.size() < end + length) {
        char piece[4096];
        const ssize_t count = TEMP_FAILURE_RETRY(recv(client, piece, sizeof piece, 0));
        if (count <= 0)
            return {};
        bytes.append(piece, count);
        if (end >= 0 || !bytes.contains("\r\n\r\n"))
            continue;
        end = bytes.indexOf("\r\n\r\n") + 4;
        for (const QByteArray &line : bytes.left(end).split('\n')) {
            const qsizetype colon = line.indexOf(':');
            if (colon > 0)
                request.headers[line.left(colon).toLower()] = line.mid(colon + 1).trimmed();
        }
        length = request.headers.value("content-length").toLongLong();
    }
    const QByteArrayList words = bytes.left(bytes.indexOf('\r')).split(' ');
    request.method = words.value(0);
    request.path = words.value(1);
    request.content = bytes.mid(end);
    return request;
}

} // namespace

WebServer::WebServer(const QMap<QByteArray, WebPage> &pages) :
    _pages(pages), _socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address = {
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    bind(_socket, reinterpret_cast<sockaddr *>(&address), size);
    getsockname(_socket, reinterpret_cast<sockaddr *>(&address), &size);
    _port = ntohs(address.sin_port);
    ::listen(_socket, 16);
    _listener = std::thread(&WebServer::listen, this);
}

WebServer::~WebServer() {
    shutdown(_socket, SHUT_RDWR);
    _listener.join();
    for (const int client : _clients)
        shutdown(client, SHUT_RDWR);
    for (std::thread &thread : _threads)
        thread.join();
    for (const int client : _clients)
        close(client);
    close(_socket);
}

QUrl WebServer::url(const QString &path) const {
    return QString("http://127.0.0.1:%1%2").arg(_port).arg(path);
}

std::vector<WebServer::Request> WebServer::requests() const {
    const std::lock_guard lock(_mutex);
    return _requests;
}

void WebServer::listen() {
    for (int client; (client = TEMP_FAILURE_RETRY(accept4(_socket, nullptr, nullptr, SOCK_CLOEXEC))) >= 0;) {
        const int atOnce = 1;
        setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
        _clients.push_back(client);
        _threads.emplace_back(&WebServer::serve, this, client);
    }
}

void WebServer::serve(int client) {
    if (const std::optional<Request> request = readRequest(client)) {
        {
            const std::lock_guard lock(_mutex);
            _requests.push_back(*request);
        }
        const auto page = _pages.find(request->path);
        answer(client, page != _pages.end()
                           ? *page
                           : WebPage{.content = "nothing here", .status = "HTTP/1.1 404 Not Found"});
    }
    shutdown(client, SHUT_WR);
}

void WebServer::answer(int client, const WebPage &page) const {
    QByteArrayList lines = QByteArrayList{page.status} + page.headers;
    if (!page.endless && !page.silent)
        lines.push_back("Content-Length: " + QByteArray::number(page.content.size() + page.missing));
    lines += {"Connection: close", "", ""};
    const auto sendPiece = [&](const QByteArray &bytes) {
        return page.crumbs ? sendCrumbs(client, bytes) : send(client, bytes);
    };
    bool there = send(client, lines.join("\r\n")) && sendPiece(page.content);
    while (there && page.endless)
        there = sendPiece(page.content);
    char anything;
    if (there && page.silent)
        recv(client, &anything, 1, 0); // waits until the client or the server closes the connection
}
