#pragma once

#include <QVariantList>

/// Returns the blocks with the form and the length of the FLAC file's sound in the headers of the WAV or AIFF
/// file that they contain (ArchivedHeader.h). `flac` fails to restore that file if the headers differ from
/// its own. All blocks keep their sizes.
///
/// The stream info is the content of the FLAC file's first block. Speakers are given as the mask of a WAV
/// file, and 0 keeps the old ones.
QVariantList applicationsWithSound(QVariantList applications, const QByteArray &streamInfo,
                                   uint32_t speakers = 0);
