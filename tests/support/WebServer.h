#pragma once

#include <QByteArrayList>
#include <QMap>
#include <QUrl>
#include <mutex>
#include <thread>
#include <vector>

/// The answer of a WebServer for a path.
struct WebPage {
    QByteArray content = {};
    QByteArrayList headers = {}; ///< such as "Location: /elsewhere"
    /// The first line, which may be an error, or "ICY 200 OK".
    QByteArray status = "HTTP/1.1 200 OK";
    bool crumbs = false;  ///< sends the content in pieces of 1 to 7 bytes
    bool endless = false; ///< repeats the content for ever, without a length
    bool silent = false;  ///< sends nothing after the content, but keeps the connection open
    int64_t missing = 0;  ///< the number of bytes that are announced but not sent
};

/// A web server for a test, on a free port of this machine.
class WebServer {
public:
    explicit WebServer(const QMap<QByteArray, WebPage> &pages);
    ~WebServer();

    QUrl url(const QString &path) const;

    struct Request {
        QByteArray method, path, content;
        QMap<QByteArray, QByteArray> headers; ///< by name in lower case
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
