#pragma once

#include <QStringList>
#include <QVariantMap>
#include <array>

// How the user wants MP3 files: "QMMp3Settings" in the user defaults holds what was chosen last, a document's
// metadata what holds for it.

/// The rates that MP3 knows, by their numbers in "QMLamesamplerate".
inline constexpr std::array<int, 9> Mp3Rates = {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000};

/// What is in "QMLameencodingtype": by what lame decides how many bits each moment gets.
enum Mp3EncodingType { Constant, Average, Variable };

/// Those of the settings that say how the sound is encoded.
QStringList mp3EncodingKeys();

struct MpegFrames;
/// Those that encode sound in the way of a file with these frames. What a file doesn't tell is guessed from
/// its mean rate once: what is written then tells.
QVariantMap mp3EncodingOf(const MpegFrames &frames);

/// Adds the settings that a document has no own ones for, and takes out arguments for lame.
QVariantMap withMp3Settings(const QVariantMap &metadata);

/// Further arguments for lame, and whether they are to be used, alone or with the others. They are always the
/// user's: a document from somebody else could bring along its own.
QVariantMap lameArguments();

/// Shows the dialog. No: the user cancelled.
bool editMp3Settings(QVariantMap &metadata);
