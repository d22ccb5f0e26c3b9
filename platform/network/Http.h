#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QMap>
#include <QUrl>
#include <chrono>
#include <functional>

/// The one road to servers: for downloads, radio stations and reports. Only http and https, also where a
/// server sends one on to another address. Calls wait for the server, so they belong into the background.
/// When the program ends they are cancelled, but for forms, which still go out.
namespace platform {

bool isHttp(const QUrl &url);

struct HttpRequest {
    QUrl url;
    QMap<QByteArray, QByteArray> headers = {};
    /// Sent as a form. Empty: nothing is sent, only asked for.
    QMap<QByteArray, QByteArray> form = {};
    /// After so long without a byte the server counts as gone.
    std::chrono::seconds patience = std::chrono::seconds(15);
    /// The same for content that has begun to come, where that may rest for longer. One that can't be reached
    /// any more is noticed before that.
    std::chrono::seconds longestRest = patience;
};

/// What a server says before the content comes.
struct HttpAnswer {
    QUrl url;                             ///< that the content is at, after all redirections
    int64_t length = 0;                   ///< of the content; 0: it doesn't say
    QMap<QByteArray, QByteArray> headers; ///< by their names in small letters
};

/// Takes content as it comes, in pieces of any size. The first call has none, so that the answer can be
/// looked at before. No: that is enough, and the rest isn't wanted.
using HttpReceiver = std::function<bool(const HttpAnswer &answer, const QByteArray &piece)>;

/// Asked several times a second, also while nothing comes. Yes: the call ends at once.
using HttpCancelled = std::function<bool()>;

/// Receives until the content ends, or for as long as a station sends. A server that refuses is an error, and
/// so is content that ends too early. Errors say in a sentence what went wrong with which server; the code is
/// that of the server's answer, such as 404, or 0 where it gave none.
Result<> receive(const HttpRequest &request, const HttpReceiver &receiver, const HttpCancelled &cancelled);

/// All of the content, if it isn't longer than that. Progress hears how much there is by now, and of how
/// much: 0 where the server doesn't say. Its answer yes cancels.
using HttpProgress = std::function<bool(int64_t received, int64_t length)>;
Result<QByteArray> download(const HttpRequest &request, int64_t mostBytes, const HttpProgress &progress = {});

} // namespace platform
