#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <vector>

// What Ogg and FLAC files say about their sound: comments such as "TITLE=Nocturne", in UTF-8.
//
// Those that have no key of their own are kept under "QMVorbisComment-" and their name, so that opening and
// saving a file loses nothing that other programs put there.

void readVorbisComments(const std::vector<QByteArray> &comments, QVariantMap &metadata);
std::vector<QByteArray> vorbisComments(const QVariantMap &metadata);
