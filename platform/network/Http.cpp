#include "platform/network/Http.h"

#include "platform/base/FreeWith.h"
#include "platform/events/Threads.h"

#include <QCoreApplication>
#include <algorithm>
#include <curl/curl.h>
#include <memory>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Http)
};

Error httpError(const QString &text, int status = 0) { return {"HTTP", status, text}; }

using Connection = std::unique_ptr<CURL, FreeWith<curl_easy_cleanup>>;
using Connections = std::unique_ptr<CURLM, FreeWith<curl_multi_cleanup>>;

/// A list of lines that libcurl reads during a transfer.
class LineList {
public:
    void append(const QByteArray &line) {
        _lines.reset(curl_slist_append(_lines.release(), line.constData()));
    }
    curl_slist *lines() const { return _lines.get(); }

private:
    std::unique_ptr<curl_slist, FreeWith<curl_slist_free_all>> _lines;
};

/// Makes the system check now and then whether the server can still be reached, because a silent connection
/// doesn't show it.
int noticeLostServer(void *, curl_socket_t socket, curlsocktype) {
    const int yes = 1, seconds = 5, milliseconds = 15'000;
    setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &yes, sizeof yes);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &seconds, sizeof seconds);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &seconds, sizeof seconds);
    setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &milliseconds, sizeof milliseconds);
    return CURL_SOCKOPT_OK;
}

QByteArray encodedForm(const QMap<QByteArray, QByteArray> &fields) {
    QByteArrayList pairs;
    for (auto field = fields.begin(); field != fields.end(); ++field)
        pairs.push_back(field.key().toPercentEncoding() + "=" + field->toPercentEncoding());
    return pairs.join("&");
}

class Transfer {
public:
    Transfer(const HttpRequest &request, const HttpReceiver &receiver) :
        _request(request),
        _receiver(receiver),
        _connection(curl_easy_init()),
        _form(encodedForm(request.form)) {
        prepareRequest();
        prepareAnswer();
    }

    Result<> run(const HttpCancelled &cancelled) {
        const Connections connections(curl_multi_init());
        curl_multi_add_handle(connections.get(), _connection.get());
        const Result<> result = runIn(connections.get(), cancelled);
        curl_multi_remove_handle(connections.get(), _connection.get());
        return result;
    }

private:
    template <class Value> void set(CURLoption option, Value value) {
        curl_easy_setopt(_connection.get(), option, value);
    }

    void prepareRequest() {
        set(CURLOPT_URL, _request.url.toEncoded(QUrl::RemoveFragment).constData());
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        set(CURLOPT_FOLLOWLOCATION, 1L);
        set(CURLOPT_MAXREDIRS, 10L);
        set(CURLOPT_CONNECTTIMEOUT, long(_request.patience.count()));
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_SOCKOPTFUNCTION, noticeLostServer);
        set(CURLOPT_QUICK_EXIT, 1L); // a cancelled call doesn't wait until the server's name is resolved
        const QString agent =
            QCoreApplication::applicationName() + '/' + QCoreApplication::applicationVersion();
        set(CURLOPT_USERAGENT, agent.toUtf8().constData());
        for (auto header = _request.headers.begin(); header != _request.headers.end(); ++header)
            _headers.append(header.key() + ": " + *header);
        set(CURLOPT_HTTPHEADER, _headers.lines());
        if (!_form.isEmpty()) {
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(_form.size()));
            set(CURLOPT_POSTFIELDS, _form.constData());
            // A form is sent again after a permanent redirection.
            set(CURLOPT_POSTREDIR, long(CURL_REDIR_POST_301));
        }
    }

    void prepareAnswer() {
        _okay.append("ICY 200 OK"); // the first line of old streaming servers
        set(CURLOPT_HTTP200ALIASES, _okay.lines());
        set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L); // the headers of a proxy
        set(CURLOPT_HEADERDATA, this);
        set(
            CURLOPT_HEADERFUNCTION, +[](char *line, size_t, size_t size, void *self) {
                return static_cast<Transfer *>(self)->takeHeader(QByteArray(line, qsizetype(size))) ? size
                                                                                                    : 0;
            });
        set(CURLOPT_WRITEDATA, this);
        set(
            CURLOPT_WRITEFUNCTION, +[](char *bytes, size_t, size_t size, void *self) {
                return static_cast<Transfer *>(self)->give(QByteArray(bytes, qsizetype(size))) ? size : 0;
            });
    }

    /// Returns false if the receiver doesn't want the content.
    bool takeHeader(const QByteArray &line) {
        _headerBytes += line.size();
        if (line.startsWith("HTTP/") || line.startsWith("ICY "))
            _answer.headers.clear(); // removes the headers of a redirection
        else if (const qsizetype colon = line.indexOf(':'); colon > 0)
            _answer.headers[line.left(colon).trimmed().toLower()] = line.mid(colon + 1).trimmed();
        return !line.trimmed().isEmpty() || _answered || endHeaders();
    }

    bool endHeaders() {
        long status = 0;
        curl_easy_getinfo(_connection.get(), CURLINFO_RESPONSE_CODE, &status);
        if (status / 100 == 1 || (status / 100 == 3 && _answer.headers.contains("location")))
            return true; // more headers will follow
        if (status / 100 != 2) {
            _refusal = int(status);
            return false;
        }
        _answered = true;
        _answer.url = currentUrl();
        _answer.length = std::max<int64_t>(0, _answer.headers.value("content-length").toLongLong());
        return give({});
    }

    /// Returns false if the receiver wants no more.
    bool give(const QByteArray &piece) {
        _enough = !_receiver(_answer, piece);
        return !_enough;
    }

    Result<> runIn(CURLM *connections, const HttpCancelled &cancelled) {
        Clock::time_point lastByte = Clock::now();
        int64_t moved = 0;
        while (!isUnwanted(cancelled)) {
            int running = 0;
            curl_multi_perform(connections, &running);
            int messages = 0;
            if (const CURLMsg *message = curl_multi_info_read(connections, &messages))
                return outcome(message->data.result);
            // libcurl's own limit is based on an average, and reacts late.
            if (const int64_t now = movedBytes(); now != moved) {
                moved = now;
                lastByte = Clock::now();
            } else if (Clock::now() - lastByte > (_answered ? _request.longestRest : _request.patience)) {
                return outcome(CURLE_OPERATION_TIMEDOUT);
            }
            curl_multi_poll(connections, nullptr, 0, 100, nullptr);
        }
        return Error::cancelled();
    }

    bool isUnwanted(const HttpCancelled &cancelled) const {
        return (cancelled && cancelled()) || (_form.isEmpty() && isFinishing());
    }

    int64_t movedBytes() const {
        curl_off_t received = 0, sent = 0;
        curl_easy_getinfo(_connection.get(), CURLINFO_SIZE_DOWNLOAD_T, &received);
        curl_easy_getinfo(_connection.get(), CURLINFO_SIZE_UPLOAD_T, &sent);
        return received + sent + _headerBytes;
    }

    QUrl currentUrl() const {
        const char *url = nullptr;
        curl_easy_getinfo(_connection.get(), CURLINFO_EFFECTIVE_URL, &url);
        return QUrl::fromEncoded(url);
    }

    Result<> outcome(CURLcode code) const {
        if (code == CURLE_OK || _enough)
            return {};
        const QUrl url = currentUrl();
        if (_refusal)
            return httpError(Texts::tr("%1 refuses with error %2.").arg(url.host()).arg(_refusal), _refusal);
        if (code == CURLE_UNSUPPORTED_PROTOCOL && !isHttp(url))
            return httpError(
                Texts::tr("%1 leads to an address that is not on the web.").arg(_request.url.host()));
        return httpError(textForCode(code).arg(url.host()));
    }

    static QString textForCode(CURLcode code) {
        switch (code) {
        case CURLE_COULDNT_RESOLVE_HOST:
            return Texts::tr("The server %1 can't be found. Is this computer online?");
        case CURLE_COULDNT_CONNECT:
            return Texts::tr("%1 can't be reached.");
        case CURLE_OPERATION_TIMEDOUT:
            return Texts::tr("%1 doesn't answer any more.");
        case CURLE_PARTIAL_FILE:
        case CURLE_RECV_ERROR:
        case CURLE_SEND_ERROR:
        case CURLE_GOT_NOTHING:
            return Texts::tr("The connection to %1 broke off.");
        case CURLE_OUT_OF_MEMORY: // the reason is a line without an end
        case CURLE_WEIRD_SERVER_REPLY:
            return Texts::tr("%1 gives an answer that makes no sense.");
        case CURLE_TOO_MANY_REDIRECTS:
            return Texts::tr("%1 leads round in circles.");
        case CURLE_PEER_FAILED_VERIFICATION:
            return Texts::tr("%1 can't prove that it is what it says.");
        case CURLE_UNSUPPORTED_PROTOCOL: // also returned for an old streaming server that refuses
            return Texts::tr("%1 refuses, or is no web server.");
        default:
            return Texts::tr("There is a problem with %1:") + ' ' + curl_easy_strerror(code);
        }
    }

    const HttpRequest &_request;
    const HttpReceiver &_receiver;
    const Connection _connection;
    const QByteArray _form;
    LineList _headers, _okay;
    HttpAnswer _answer;
    int64_t _headerBytes = 0;
    int _refusal = 0;
    bool _answered = false, _enough = false;
};

} // namespace

bool isHttp(const QUrl &url) { return url.scheme() == "http" || url.scheme() == "https"; }

Result<> receive(const HttpRequest &request, const HttpReceiver &receiver, const HttpCancelled &cancelled) {
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    (void)ready;
    if (!isHttp(request.url) || request.url.host().isEmpty()) {
        const QString address = request.url.toDisplayString(); // empty if the address is invalid
        return httpError(address.isEmpty() ? Texts::tr("This is not an address on the web.")
                                           : Texts::tr("%1 is not an address on the web.").arg(address));
    }
    return Transfer(request, receiver).run(cancelled);
}

Result<QByteArray> download(const HttpRequest &request, int64_t mostBytes, const HttpProgress &progress) {
    QByteArray content;
    int64_t length = 0;
    bool tooLong = false;
    const auto take = [&](const HttpAnswer &answer, const QByteArray &piece) {
        length = answer.length;
        tooLong = std::max<int64_t>(length, content.size() + piece.size()) > mostBytes;
        if (!tooLong)
            content += piece;
        return !tooLong;
    };
    const auto cancelled = [&] { return progress && progress(content.size(), length); };
    if (const Result<> received = receive(request, take, cancelled); !received)
        return received.error();
    if (tooLong)
        return httpError(Texts::tr("%1 sends more than there should be.").arg(request.url.host()));
    return content;
}

} // namespace platform
