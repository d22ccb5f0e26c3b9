#pragma once

#include <QString>
#include <functional>
#include <vector>

class QMSoundData;

/// Copies what sounds have in files of the user's, in the background and as long as anybody needs it. Then
/// these files may be changed, or be gone with their disk. Where there is no room, the rest stays in its
/// file, and the main thread hears why.
void keepSamples(const std::vector<QMSoundData> &sounds,
                 const std::function<void(const QString &why)> &failed);
