#pragma once

#include <QString>
#include <functional>
#include <vector>

class QMSoundData;

/// Copies samples that sounds still read from files of the user, in the background, for as long as the sounds
/// exist. The files can then be changed or removed. If there is no space, all samples stay in their files,
/// and if some can't be read, these do. Then failed is called on the main thread with the reason.
void keepSamples(const std::vector<QMSoundData> &sounds,
                 const std::function<void(const QString &why)> &failed);
