#pragma once

#include "platform/base/Result.h"

#include <QString>

class QMProcessing;
struct MediaKind;

/// Fails unless two files have the same sound, picture, subtitles and data in each packet, at the same times.
/// Nothing is decoded. Covers and chapters may differ.
platform::Result<> comparePackets(const QString &path, const QString &copy, const MediaKind &kind,
                                  QMProcessing &task);
