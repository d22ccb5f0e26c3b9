#include "app/radio/IcyStream.h"

#include <QStringList>
#include <gtest/gtest.h>

namespace {

/// Returns a block with a text: its length in one byte, and the text with zeros behind it.
QByteArray block(const QByteArray &text) {
    const qsizetype units = (text.size() + 15) / 16;
    return char(units) + text.leftJustified(units * 16, '\0');
}

const QByteArray Long = "StreamTitle='" + QByteArray(3000, 'x') + "';";
const QByteArray Stream = "0123456789" + block("") + "abcdefghij" +
                          block("StreamTitle='Don't = stop; ever';StreamUrl='';") + "ABCDEFGHIJ" +
                          block("streamtitle='\xDC"
                                "ber';") +
                          "9876543210" + block(Long) + "end";

struct Parted {
    QByteArray sound;
    QStringList titles; ///< each title with the number of bytes of sound before it
};

Parted parted(IcyStream stream, const QByteArray &bytes, qsizetype piece) {
    Parted parted;
    for (qsizetype at = 0; at < bytes.size(); at += piece)
        stream.feed(
            bytes.mid(at, piece), [&](const QByteArray &sound) { parted.sound += sound; },
            [&](const QString &title) {
                parted.titles << title + '@' + QString::number(parted.sound.size());
            });
    return parted;
}

TEST(IcyStream, PartsSoundAndTitlesWhereverPiecesEnd) {
    const QString longTitle = QString(3000, 'x') + "@40";
    const QByteArray answer = "ICY 200 OK\r\nicy-name: Radio\r\nIcy-MetaInt:10\r\n\r\n";
    for (qsizetype piece = 1; piece < 100; piece++) {
        for (const auto &[headers, bytes] :
             {std::pair(IcyStream::Headers{{"icy-metaint", "10"}}, Stream), {{}, answer + Stream}}) {
            const Parted result = parted(IcyStream(headers), bytes, piece);
            EXPECT_EQ(result.sound, "0123456789abcdefghijABCDEFGHIJ9876543210end") << piece;
            EXPECT_EQ(result.titles, QStringList({"Don't = stop; ever@20", "Über@30", longTitle})) << piece;
        }
    }
}

TEST(IcyStream, LeavesStreamsWithoutTitlesAlone) {
    for (const QByteArray &bytes : {QByteArray("ICE and sound"), "ICY" + QByteArray(20'000, 'x')})
        EXPECT_TRUE(parted(IcyStream({}), bytes, 7).sound == bytes);
}

} // namespace
