#include "app/radio/StreamAddress.h"

#include "tests/support/WebServer.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

namespace {

const QUrl Location("http://lists.example/folder/list.m3u");

TEST(StreamAddress, IsTheFirstOneInAList) {
    const struct {
        QUrl (*read)(const QString &list);
        const char *list, *address;
    } cases[] = {
        {urlFromPLS,
         "[playlist]\r\nnumberofentries=2\r\nFile1=http://a.example/1\r\nFile2=http://b.example/\r\n",
         "http://a.example/1"},
        {urlFromPLS, "[playlist]\nTitle1=Radio\n", ""},
        {urlFromPLS, "File1=file:///etc/passwd\n", ""},
        {[](const QString &list) { return urlFromM3U(list, Location); },
         "\r\n# my radio\r\nhttps://a.example/1\r\nhttps://b.example/\r\n", "https://a.example/1"},
        {[](const QString &list) { return urlFromM3U(list, Location); },
         "\uFEFF#EXTM3U\n#EXTINF:-1,Radio\n\nlive?id=1\n", "http://lists.example/folder/live?id=1"},
        {[](const QString &list) { return urlFromM3U(list, Location); },
         "#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=64000\n/low.m3u8\n#EXT-X-STREAM-INF:BANDWIDTH=256000\n/"
         "high.m3u8\n",
         "http://lists.example/low.m3u8"},
        {[](const QString &list) { return urlFromM3U(list, Location); }, "#EXTM3U\n#EXTINF:-1,Radio\n", ""},
        {[](const QString &list) { return urlFromM3U(list, Location); },
         "file:///etc/passwd\nftp://a.example/\n", ""}};
    for (const auto &[read, list, address] : cases)
        EXPECT_EQ(read(QString::fromUtf8(list)), QUrl(address)) << list;
}

TEST(StreamAddress, IsFoundBehindListsThatLeadToEachOther) {
    QMap<QByteArray, WebPage> pages = {{"/1.PLS", {.content = "File1=/nowhere\nFile1=x"}},
                                       {"/2.m3u", {.content = "\xDCmlaut"}},
                                       {"/3.m3u", {.content = "#EXTM3U\n", .endless = true}},
                                       {"/4.m3u", {.silent = true}}};
    for (int i = 10; i < 22; i++)
        pages["/" + QByteArray::number(i) + ".m3u8"] = {.content = QByteArray::number(i + 1) + ".m3u8"};
    const WebServer server(pages);
    const struct {
        const char *list, *address;
    } cases[] = {{"/stream", "/stream"},     {"/15.m3u8", "/22.m3u8"}, {"/10.m3u8", "/19.m3u8"},
                 {"/gone.m3u", "/gone.m3u"}, {"/1.PLS", "/1.PLS"},     {"/2.m3u", "/2.m3u"},
                 {"/3.m3u", "/3.m3u"}};
    for (const auto &[list, address] : cases)
        EXPECT_EQ(streamAddress(server.url(list), [] { return false; }), server.url(address));

    QElapsedTimer time;
    time.start();
    EXPECT_EQ(streamAddress(server.url("/4.m3u"), [&] { return time.elapsed() > 100; }),
              server.url("/4.m3u"));
    EXPECT_LT(time.elapsed(), 5000);
}

} // namespace
