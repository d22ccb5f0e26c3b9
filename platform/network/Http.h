#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QMap>
#include <QUrl>
#include <chrono>
#include <functional>

/// The only way to servers: for downloads, radio stations and reports. It supports http and https, also for
/// redirections. Calls wait for the server, so make them in the background. When the program ends they are
/// cancelled, except for forms, which are still sent.
namespace platform {

bool isHttp(const QUrl &url);

struct HttpRequest {
    QUrl url;
    QMap<QByteArray, QByteArray> headers = {};
    /// Fields to send as a form. If empty, the request is a plain GET.
    QMap<QByteArray, QByteArray> form = {};
    /// The longest time without a byte before the server counts as unreachable.
    std::chrono::seconds patience = std::chrono::seconds(15);
    /// The same limit once the content has begun, for content that may pause for longer. A lost connection is
    /// noticed earlier.
    std::chrono::seconds longestRest = patience;
};

/// The headers of an answer, which come before the content.
struct HttpAnswer {
    QUrl url;                             ///< the address of the content after all redirections
    int64_t length = 0;                   ///< of the content in bytes; 0 if unknown
    QMap<QByteArray, QByteArray> headers; ///< by name in lower case
};

/// Receives the content in pieces of any size. The first call has an empty piece, so that the answer can be
/// checked first. Return false to stop receiving.
using HttpReceiver = std::function<bool(const HttpAnswer &answer, const QByteArray &piece)>;

/// Called several times a second, also while nothing arrives. Return true to cancel the call at once.
using HttpCancelled = std::function<bool()>;

/// Receives until the content ends; a station may send for ever. Fails if the server refuses, and if the
/// content ends too early. The text of the error says in a sentence what went wrong with which server; its
/// code is that of the server's answer, such as 404, or 0 if there was none.
Result<> receive(const HttpRequest &request, const HttpReceiver &receiver, const HttpCancelled &cancelled);

/// Downloads the whole content. Fails if it is longer than mostBytes. Progress is called with the bytes
/// received so far and the length of the content, which is 0 if unknown, and returns true to cancel.
using HttpProgress = std::function<bool(int64_t received, int64_t length)>;
Result<QByteArray> download(const HttpRequest &request, int64_t mostBytes, const HttpProgress &progress = {});

} // namespace platform
