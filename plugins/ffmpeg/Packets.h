#pragma once

#include "platform/base/Result.h"

#include <QString>

class QMProcessing;

/// Fails unless two films or sounds have the same sound, picture, subtitles and data in each packet, and at
/// the same times. Nothing is decoded for it. Covers and chapters may differ.
platform::Result<> comparePackets(const QString &path, const QString &copy, QMProcessing &task);
