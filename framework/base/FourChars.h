#pragma once

#include <QtGlobal>

/// Four characters as the number that names chunks, file types and codecs: fourChars("RIFF").
consteval quint32 fourChars(const char (&text)[5]) {
    quint32 number = 0;
    for (int i = 0; i < 4; ++i)
        number = number << 8 | quint8(text[i]);
    return number;
}
