#pragma once

#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class QMStandardBatchAction;
class QMTrack;

/// Returns the path of an hour of 16-bit stereo noise at 44.1 kHz, without a header. The first call makes the
/// file.
QString hourOfSound();
/// Returns a path in the same folder for files that a benchmark writes.
QString resultFile();

/// Another program or library that does the same work.
struct Rival {
    QString name;
    QStringList arguments;
    std::function<void()> work = {}; ///< called in place of running a program
};

/// Does the work and has each rival do it, in turns, and prints the shortest time of all.
void compare(const char *what, const std::function<void()> &ours, const std::vector<Rival> &rivals);

/// Returns the hour as a track.
std::shared_ptr<QMTrack> trackOfHour();
/// Compares an effect on the hour with an effect of sox.
void compareEffect(const QMTrack &hour, const QMStandardBatchAction &action, const QStringList &soxEffect);

// main() calls these functions, one for each subject.
void benchAnalysis();
void benchCodecTools();
void benchEffects();
void benchFilters();
void benchManyFiles();
void benchMarkers();
void benchOpenFiles();
void benchRateConversion();
void benchRecording();
void benchRepair();
void benchTransform();
void benchUnits();
void benchWaveFiles();
void benchWaveforms();
