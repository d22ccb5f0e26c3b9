#pragma once

class QString;

/// A key of metadata that is to be written: the sound hasn't changed since it was opened, so the loudness
/// that other programs noted is still valid. Documents store it, too, for when they are opened again.
constexpr char SameSound[] = "QMSameSound";

/// Returns whether the text with that name contains the loudness of the sound.
bool tellsLoudness(const QString &name);
