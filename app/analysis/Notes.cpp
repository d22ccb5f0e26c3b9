#include "app/analysis/Notes.h"

#include "platform/system/UserDefaults.h"

#include <QStringList>
#include <cmath>

static constexpr int A4 = 49; ///< on a piano's keyboard, where the lowest key is 1

/// Returns the number of the nearest key, or 0 below the keyboard.
static int keyFor(double frequency) {
    if (frequency < 1)
        return 0;
    return std::max(0, int(12 * std::log2(frequency / 440) + 0.5 + A4));
}

double nearestNoteFrequency(double frequency) {
    const int key = keyFor(frequency);
    return key < 1 ? -1 : 440 * std::exp2((key - A4) / 12.0);
}

QString noteForFrequency(double frequency) {
    static const QStringList names =
        // The names of the twelve notes from A on.
        platform::UserDefaults::standard().value("QMNotesNames").toStringList();
    const int key = keyFor(frequency);
    if (key < 1)
        return "--";
    return names.value((key + 11) % 12) + QString::number(int((key - 3.5) / 12 + 1));
}
