#pragma once

#include <QStringList>
#include <functional>
#include <vector>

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

/// Does it, lets the others do it, and prints how long all take. Each has its best of three.
void compare(const char *what, const std::function<void()> &ours, const std::vector<Rival> &rivals);

// One for each thing that is measured; main() calls them.
void benchCodecTools();
void benchEffects();
void benchRateConversion();
void benchRepair();
void benchTransform();
void benchWaveFiles();
void benchWaveforms();
