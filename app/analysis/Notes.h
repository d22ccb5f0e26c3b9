#pragma once

#include <QString>

/// The frequency of the note that is nearest to one, in equal temperament with A4 at 440 Hz. -1: it is below
/// all notes.
double nearestNoteFrequency(double frequency);
/// Its name and octave, as "A4". "--": there is none.
QString noteForFrequency(double frequency);
