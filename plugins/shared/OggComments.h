#pragma once

#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"

#include <QByteArray>
#include <functional>
#include <optional>
#include <vector>

class QMProcessing;

/// Comments such as "TITLE=Nocturne", in UTF-8.
using OggComments = std::vector<QByteArray>;

/// Those of a file of Ogg Vorbis or Opus. None: something else lies in it.
std::optional<OggComments> readOggComments(const QString &path);

/// Copies a file of Ogg Vorbis or Opus with those comments that a function makes of the old ones. The sound
/// stays as it is. Fails where something else lies in the file.
platform::Result<> copyWithComments(const QString &path, const QString &copy, platform::FileType type,
                                    const std::function<OggComments(const OggComments &)> &change,
                                    QMProcessing &task);
