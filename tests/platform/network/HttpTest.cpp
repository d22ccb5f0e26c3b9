#include "platform/network/Http.h"

#include "platform/events/Threads.h"
#include "tests/support/WebServer.h"

#include <gmock/gmock.h>
#include <optional>

using namespace platform;
using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

const QByteArray Content = "Twelve cellists, " + QByteArray(50'000, '\0') + " and a drum";

QByteArray moved(const QByteArray &to, const QByteArray &status = "302 Found") {
    return "HTTP/1.1 " + status + "\r\nLocation: " + to;
}

TEST(Http, BringsWhatServersSend) {
    const WebServer server(
        {{"/whole", {.content = Content}},
         {"/crumbs", {.content = Content, .crumbs = true}},
         {"/icy", {.content = Content, .headers = {"icy-name: Radio"}, .status = "ICY 200 OK"}},
         {"/moved", {.content = "not this", .status = moved("/next/")}},
         {"/next/", {.status = moved("../icy")}},
         {"/empty", {}}});
    for (const char *path : {"/whole", "/crumbs", "/icy", "/moved"})
        EXPECT_TRUE(download({server.url(path)}, Content.size()) == Content) << path;
    EXPECT_EQ(download({server.url("/empty")}, 0), QByteArray());
}

TEST(Http, ShowsTheAnswerBeforeTheContent) {
    const WebServer server({{"/moved", {.headers = {"X-Old: 1"}, .status = moved("/here")}},
                            {"/here", {.content = Content, .headers = {"Content-Type:audio/mpeg "}}}});
    int calls = 0;
    const Result<> received = receive({server.url("/moved"), {{"Icy-MetaData", "1"}}},
                                      [&](const HttpAnswer &answer, const QByteArray &piece) {
                                          ++calls;
                                          EXPECT_EQ(answer.url, server.url("/here"));
                                          EXPECT_EQ(answer.length, Content.size());
                                          EXPECT_EQ(answer.headers.value("content-type"), "audio/mpeg");
                                          EXPECT_FALSE(answer.headers.contains("x-old"));
                                          EXPECT_TRUE(piece.isEmpty());
                                          return false;
                                      },
                                      {});
    EXPECT_TRUE(received);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(server.requests().back().headers.value("icy-metadata"), "1");
}

TEST(Http, SaysWhatWentWrong) {
    const WebServer server({{"/refused", {.content = "a page", .status = "HTTP/1.1 503 Busy"}},
                            {"/icy-refused", {.content = "a page", .status = "ICY 404 Resource Not Found"}},
                            {"/cut", {.content = Content, .missing = 1}},
                            {"/file", {.status = moved("file:///etc/hostname")}},
                            {"/circle", {.status = moved("/circle")}},
                            {"/long", {.content = Content}},
                            {"/endless", {.content = Content, .endless = true}},
                            {"/silent", {.content = Content, .silent = true}}});
    const struct {
        QUrl url;
        const char *says;
        int code = 0;
    } cases[] = {{server.url("/refused"), "refuses with error 503", 503},
                 {server.url("/nowhere"), "refuses with error 404", 404},
                 {server.url("/icy-refused"), "refuses"},
                 {server.url("/cut"), "broke off"},
                 {server.url("/file"), "not on the web"},
                 {server.url("/circle"), "circles"},
                 {server.url("/long"), "more than there should be"},
                 {server.url("/endless"), "more than there should be"},
                 {server.url("/silent"), "doesn't answer any more"},
                 {QUrl("http://127.0.0.1:1/"), "can't be reached"},
                 {QUrl("http://nobody.invalid/"), "can't be found"},
                 {QUrl("file:///etc/hostname"), "not an address on the web"}};
    for (const auto &[url, says, code] : cases) {
        const int64_t most = url.path() == "/long" ? Content.size() - 1 : Content.size() + 1;
        const Result<QByteArray> content = download({.url = url, .patience = 1s}, most);
        ASSERT_FALSE(content) << says;
        EXPECT_THAT(content.error().text.toStdString(), HasSubstr(says));
        EXPECT_EQ(content.error().code, code) << says;
    }
}

/// The headers of the proxy aren't taken for the answer of the server, whose connection breaks off here.
TEST(Http, GoesThroughProxies) {
    const WebServer proxy(
        {{"nobody.invalid:443", {.status = "HTTP/1.1 200 Connection established", .silent = true}}});
    qputenv("https_proxy", proxy.url("/").toEncoded());
    const Result<QByteArray> content = download({QUrl("https://nobody.invalid/")}, 1000);
    qunsetenv("https_proxy");
    ASSERT_FALSE(content);
    EXPECT_THAT(content.error().text.toStdString(), HasSubstr("SSL"));
}

TEST(Http, CanBeCancelledWhileNothingComes) {
    const WebServer server({{"/silent", {.content = Content, .silent = true}}});
    int64_t most = 0;
    const Result<QByteArray> content =
        download({server.url("/silent")}, 1'000'000, [&](int64_t received, int64_t length) {
            EXPECT_EQ(length, 0);
            const bool nothingNew = received == most && received == Content.size();
            most = received;
            return nothingNew;
        });
    ASSERT_FALSE(content);
    EXPECT_TRUE(content.error().isCancelled());
}

TEST(Http, HoldsUpNoProgramThatEnds) {
    const WebServer server({{"/silent", {.content = Content, .silent = true}}});
    std::optional<Result<QByteArray>> content;
    async([&] { content = download({server.url("/silent")}, 1'000'000); });
    EXPECT_TRUE(finishBackground(10));
    ASSERT_TRUE(content && !*content);
    EXPECT_TRUE(content->error().isCancelled());
}

TEST(Http, SendsFormsAlsoToWhereTheServerHasMoved) {
    const WebServer server(
        {{"/old", {.status = moved("/new", "301 Moved Permanently")}}, {"/new", {.content = "thanks"}}});
    EXPECT_EQ(download({.url = server.url("/old"), .form = {{"notes", "a&b=ü\n"}, {"zero", ""}}}, 100),
              "thanks");
    const std::vector<WebServer::Request> requests = server.requests();
    ASSERT_EQ(requests.size(), 2u);
    for (const WebServer::Request &request : requests) {
        EXPECT_EQ(request.method, "POST");
        EXPECT_EQ(request.headers.value("content-type"), "application/x-www-form-urlencoded");
        EXPECT_EQ(request.content, "notes=a%26b%3D%C3%BC%0A&zero=");
    }
}

} // namespace
