#pragma once

#include <QStringList>
#include <QVariantMap>
#include <array>

// The settings for MP3 files. The user's last choice is stored in the user defaults under "QMMp3Settings",
// that for a document in its metadata.

namespace key {
constexpr char LameType[] = "QMLameencodingtype"; ///< an Mp3EncodingType
constexpr char LameQuality[] = "QMLamequality";   ///< an int: from 0, slow and good, to 9
/// An int: the quality of a variable bit rate, from 0, the best, to 9.
constexpr char VbrQuality[] = "QMVbrquality";
constexpr char JointStereo[] = "QMJointstereo"; ///< a bool
constexpr char LameRate[] = "QMLamesamplerate"; ///< an int: an index into Mp3Rates; -2 keeps the rate

// These stand in the user defaults alone.
constexpr char HasLameArguments[] = "QMHaslamearguments";   ///< a bool
constexpr char LameArguments[] = "QMLamearguments";         ///< a text
constexpr char OnlyLameArguments[] = "QMOnlylamearguments"; ///< a bool
} // namespace key

/// The sample rates of MP3. "QMLamesamplerate" is an index into this list.
inline constexpr std::array<int, 9> Mp3Rates = {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000};

/// The values of "QMLameencodingtype": how lame chooses the bit rate.
enum Mp3EncodingType { Constant, Average, Variable };

/// Returns the keys of the settings that determine how the sound is encoded.
QStringList mp3EncodingKeys();

struct MpegFrames;
/// Returns the settings that encode sound like a file with these frames. Settings that the file doesn't name
/// are estimated from its bit rate.
QVariantMap mp3EncodingOf(const MpegFrames &frames);

/// Adds the user's settings where the document has none, and removes arguments for lame.
QVariantMap withMp3Settings(const QVariantMap &metadata);

/// Returns the additional arguments for lame, and whether to use them, alone or with the others. They always
/// come from the user's settings: a document from somebody else could contain dangerous ones.
QVariantMap lameArguments();

/// Shows the dialog. Returns false if the user cancels.
bool editMp3Settings(QVariantMap &metadata);
