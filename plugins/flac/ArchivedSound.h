#pragma once

#include <QVariantList>

/// Returns the blocks of all programs with the form and the length of the sound in the FLAC file, for which
/// the WAV or AIFF file in them (ArchivedHeader.h) has fields. `flac` refuses to restore files with wrong
/// ones. No block changes its size. The information is the content of the file's first block, and speakers
/// are the mask of a WAV file, or 0 if they are the same as before.
QVariantList applicationsWithSound(QVariantList applications, const QByteArray &streamInfo,
                                   uint32_t speakers = 0);
