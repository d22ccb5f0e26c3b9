#pragma once

#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class QMStandardBatchAction;
class QMTrack;

/// An hour of 16-bit stereo noise at 44.1 kHz, without a header. Made when it is first asked for.
QString hourOfSound();
/// A file beside it, for what is made of it.
QString resultFile();

/// Another program that does the same, or a library.
struct Rival {
    QString name;
    QStringList arguments;
    std::function<void()> work = {}; ///< in place of running a program
};

/// Does it and lets the others do it, in turns, and prints how long all take at their best.
void compare(const char *what, const std::function<void()> &ours, const std::vector<Rival> &rivals);

/// The hour as a track.
std::shared_ptr<QMTrack> trackOfHour();
/// Does an effect to it, and has sox do one of its own.
void compareEffect(const QMTrack &hour, const QMStandardBatchAction &action, const QStringList &soxEffect);

// One for each thing that is measured; main() calls them.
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
