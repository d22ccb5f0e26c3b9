#pragma once

#include "platform/base/Result.h"
#include "plugins/ffmpeg/Mp4Atom.h"

#include <functional>
#include <optional>

class CFile;

/// The head of an MPEG-4 file, which describes its content and the positions of sound and picture. When the
/// head is replaced, sound and picture stay unchanged.
class Mp4Head {
public:
    /// Returns no value if the file has no head.
    static std::optional<Mp4Head> of(const QString &path);

    Mp4Atom &movie() { return _movie; }
    const Mp4Atom &movie() const { return _movie; }
    double rate() const;    ///< returns the time units a second of the film
    double seconds() const; ///< returns 0 if the head doesn't contain the duration

    // These functions are for tracks, which are atoms of the film.
    static quint32 numberOf(const Mp4Atom &track);
    static void setNumber(Mp4Atom &track, quint32 number);
    static quint32 kindOf(const Mp4Atom &track); ///< returns "soun", "vide", …
    quint32 nextNumber() const;
    /// Adds a track whose chunks have no positions yet, with all of its samples.
    void addTrack(const Mp4Atom &track, const QByteArray &samples);
    /// Removes a track, together with its samples if they have a part of the file for themselves.
    void removeTrack(quint32 number);
    /// Returns all samples of a small track, or an empty array if they are stored elsewhere, such as in
    /// fragments.
    QByteArray samplesOf(const Mp4Atom &track, const QString &path) const;

    /// Writes a copy of the file with this head. The copy can be the file itself if there is nothing behind
    /// the old head.
    platform::Result<> write(const QString &path, const QString &copy,
                             const std::function<bool(double)> &progress) const;

private:
    struct Part {
        quint32 type;
        int64_t start, end;
        int64_t place = 0; ///< the position in the copy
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
    std::vector<Part> _parts; ///< the parts of the whole file
    std::vector<Samples> _samples;
};
