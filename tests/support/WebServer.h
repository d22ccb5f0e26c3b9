#pragma once

#include <QByteArrayList>
#include <QMap>
#include <QUrl>
#include <mutex>
#include <thread>
#include <vector>

/// What a WebServer answers for an address.
struct WebPage {
    QByteArray content = {};
    QByteArrayList headers = {}; ///< "Location: /elsewhere"
    /// The first line: also an error, or "ICY 200 OK".
    QByteArray status = "HTTP/1.1 200 OK";
    bool crumbs = false;  ///< in pieces of 1 to 7 bytes
    bool endless = false; ///< the content comes again and again, and no length is told
    bool silent = false;  ///< after the content nothing comes, and the connection stays
    int64_t missing = 0;  ///< so many bytes more are promised than come
};

/// A web server of the test's own, on a free port of this machine.
class WebServer {
public:
    explicit WebServer(const QMap<QByteArray, WebPage> &pages);
    ~WebServer();

    QUrl url(const QString &path) const;

    struct Request {
        QByteArray method, path, content;
        QMap<QByteArray, QByteArray> headers; ///< by their names in small letters
    };
    std::vector<Request> requests() const;

private:
    void listen();
    void serve(int client);
    void answer(int client, const WebPage &page) const;

    const QMap<QByteArray, WebPage> _pages;
    int _socket;
    uint16_t _port = 0;
    mutable std::mutex _mutex;
    std::vector<Request> _requests;
    std::vector<int> _clients;
    std::vector<std::thread> _threads; ///< one for each client
    std::thread _listener;
};
