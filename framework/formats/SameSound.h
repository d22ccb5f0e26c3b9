#pragma once

class QString;

/// In metadata that is written: the sound is still the one that it came with, so that what other programs
/// have noted of its loudness holds. Documents store it, too, for the next who opens them.
constexpr char SameSound[] = "QMSameSound";

/// Whether a text of that name says how loud the sound is.
bool tellsLoudness(const QString &name);
