#pragma once

#include "platform/base/Result.h"
#include "plugins/ffmpeg/Mp4Atom.h"

#include <functional>
#include <optional>

class CFile;

/// The head of an MPEG-4 file, which says what is in it and where the sound and the picture lie. A file that
/// gets another one has these as they were.
class Mp4Head {
public:
    /// Nothing: there is none.
    static std::optional<Mp4Head> of(const QString &path);

    Mp4Atom &movie() { return _movie; }
    const Mp4Atom &movie() const { return _movie; }
    double rate() const;    ///< at which the film counts its time
    double seconds() const; ///< 0: the head doesn't say

    // Tracks are atoms of the film.
    static quint32 numberOf(const Mp4Atom &track);
    static void setNumber(Mp4Atom &track, quint32 number);
    static quint32 kindOf(const Mp4Atom &track); ///< "soun", "vide", …
    quint32 nextNumber() const;
    /// Takes a track without places, and its samples, which lie one behind the other.
    void addTrack(const Mp4Atom &track, const QByteArray &samples);
    /// With its samples, if they have a piece of the file for themselves.
    void removeTrack(quint32 number);
    /// All of a small track. Empty: they lie elsewhere, such as in fragments.
    QByteArray samplesOf(const Mp4Atom &track, const QString &path) const;

    /// Writes a copy of the file with this head. The file can get it itself if nothing lies behind the old
    /// one.
    platform::Result<> write(const QString &path, const QString &copy,
                             const std::function<bool(double)> &progress) const;

private:
    struct Part {
        quint32 type;
        int64_t start, end;
        int64_t place = 0; ///< in the copy
        int64_t size() const { return end - start; }
    };
    struct Samples {
        quint32 track;
        QByteArray bytes;
    };

    int64_t placeOf(int64_t place) const;
    QByteArray bytesAt(int64_t headPlace);
    bool moveChunks(Mp4Atom &track) const;
    void moveFragments(Mp4Atom &atom) const;
    platform::Result<> copyPart(const Part &part, CFile &from, CFile &to,
                                const std::function<bool(double)> &progress) const;

    Mp4Atom _movie;
    std::vector<Part> _parts; ///< of the whole file
    std::vector<Samples> _samples;
};
