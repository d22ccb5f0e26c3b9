#pragma once

#include <QString>

/// Returns the frequency of the nearest note, in equal temperament with A4 at 440 Hz, or -1 below the lowest
/// note.
double nearestNoteFrequency(double frequency);
/// Returns the name and the octave of that note, such as "A4", or "--" if there is none.
QString noteForFrequency(double frequency);
