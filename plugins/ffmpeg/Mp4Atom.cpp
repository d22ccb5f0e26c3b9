#include "plugins/ffmpeg/Mp4Atom.h"

#include "platform/base/FourChars.h"

#include <algorithm>

using platform::fourChars;

constexpr int AtomHeaderBytes = 8;

static bool holdsAtoms(quint32 type) {
    constexpr quint32 Types[] = {fourChars("moov"), fourChars("trak"), fourChars("mdia"), fourChars("minf"),
                                 fourChars("stbl"), fourChars("tref"), fourChars("edts"), fourChars("udta"),
                                 fourChars("moof"), fourChars("traf"), fourChars("mfra")};
    return std::ranges::find(Types, type) != std::end(Types);
}

Mp4Atom Mp4Atom::from(quint32 type, const QByteArray &content, int depth) {
    constexpr int MostDepth = 8;
    if (!holdsAtoms(type) || depth > MostDepth)
        return {type, content};
    Mp4Atom atom{type};
    qsizetype place = 0;
    while (place + AtomHeaderBytes <= content.size()) {
        const auto size = qsizetype(numberAt<quint32>(content, place));
        if (size < AtomHeaderBytes || size > content.size() - place)
            break;
        atom.atoms.push_back(from(numberAt<quint32>(content, place + 4),
                                  content.mid(place + AtomHeaderBytes, size - AtomHeaderBytes), depth + 1));
        place += size;
    }
    atom.rest = content.mid(place);
    return atom;
}

QByteArray Mp4Atom::bytes() const {
    QByteArray inside = content;
    for (const Mp4Atom &atom : atoms)
        inside += atom.bytes();
    inside += rest;
    return packed(quint32(inside.size() + AtomHeaderBytes), type) + inside;
}

Mp4Atom *Mp4Atom::find(std::initializer_list<quint32> path) {
    Mp4Atom *atom = this;
    for (const quint32 step : path) {
        const auto next = std::ranges::find(atom->atoms, step, &Mp4Atom::type);
        if (next == atom->atoms.end())
            return nullptr;
        atom = &*next;
    }
    return atom;
}

QByteArray Mp4Atom::contentOf(std::initializer_list<quint32> path) const {
    const Mp4Atom *atom = find(path);
    return atom ? atom->content : QByteArray();
}

void Mp4Atom::remove(quint32 which) {
    std::erase_if(atoms, [&](const Mp4Atom &atom) { return atom.type == which; });
}
