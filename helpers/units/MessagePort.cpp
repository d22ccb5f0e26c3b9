/*
 * Carries LV2 atoms between the host and a unit, and builds and reads the messages about files.
 * For an input, send() queues atoms and begin() moves as many as fit into the event sequence that
 * the unit reads during the block. For an output, begin() offers the unit an empty buffer and
 * read() walks through what it wrote. So begin() must come before each run of the unit, and read()
 * after it.
 */
#include "helpers/units/MessagePort.h"

#include "helpers/units/Uris.h"

#include <algorithm>
#include <cstring>
#include <lv2/atom/forge.h>
#include <lv2/atom/util.h>
#include <lv2/patch/patch.h>
#include <lv2/state/state.h>

// The buffer has at least 65536 bytes, which is 8192 elements. It isn't resized later, because the
// unit stays connected to its address.
MessagePort::MessagePort(bool isInput, uint32_t bytes) :
    _isInput(isInput), _events(std::max(bytes, LeastBytes) / sizeof(uint64_t)) {}

// Copies the atom, so the caller may free it at once. Each atom starts on a multiple of 8 bytes:
// one with 5 bytes of content takes 8 + 5 = 13 bytes, padded to 16, so two elements.
void MessagePort::send(const LV2_Atom *atom) {
    const size_t start = _waiting.size(), bytes = lv2_atom_total_size(atom);
    _waiting.resize(start + lv2_atom_pad_size(uint32_t(bytes)) / sizeof(uint64_t));
    memcpy(&_waiting[start], atom, bytes);
}

bool MessagePort::begin() {
    auto *const sequence = reinterpret_cast<LV2_Atom_Sequence *>(_events.data());
    if (!_isInput) {
        // By the LV2 convention, the unit reads the capacity from the size, which excludes the
        // atom's own header: 65536 - 8 = 65528. The unit replaces the type with Sequence when it
        // writes events. If it writes nothing, the type remains Chunk and read() skips the buffer.
        sequence->atom = {bytes() - uint32_t(sizeof(LV2_Atom)), Uris::number(LV2_ATOM__Chunk)};
        return false;
    }
    sequence->atom.type = Uris::number(LV2_ATOM__Sequence);
    sequence->body = {};
    // Sets the size to that of the sequence's body, 8 bytes, so events of the previous block are
    // gone.
    lv2_atom_sequence_clear(sequence);
    const bool wereSent = !_waiting.empty();
    size_t done = 0;
    while (done < _waiting.size()) {
        const auto *const atom = reinterpret_cast<const LV2_Atom *>(&_waiting[done]);
        const uint32_t padded = lv2_atom_pad_size(lv2_atom_total_size(atom));
        // The sequence's size lacks its own header, and each event adds a time stamp of 8 bytes.
        // For a padded atom of 16 bytes in an empty sequence, that is 8 + 8 + 8 + 16 = 40 bytes.
        if (sequence->atom.size + sizeof(LV2_Atom) + sizeof(double) + padded > bytes())
            break; // the atom follows with the next block
        LV2_Atom_Event *const event = lv2_atom_sequence_end(&sequence->body, sequence->atom.size);
        event->time.frames = 0;
        memcpy(&event->body, atom, lv2_atom_total_size(atom));
        sequence->atom.size += uint32_t(sizeof(event->time)) + padded;
        done += padded / sizeof(uint64_t);
    }
    // An atom that is larger than the buffer is dropped.
    _waiting.erase(_waiting.begin(), done == 0 ? _waiting.end() : _waiting.begin() + ptrdiff_t(done));
    return wereSent;
}

void MessagePort::read(const std::function<void(const LV2_Atom *)> &handle) const {
    const auto *const sequence = reinterpret_cast<const LV2_Atom_Sequence *>(_events.data());
    if (sequence->atom.type == Uris::number(LV2_ATOM__Sequence))
        LV2_ATOM_SEQUENCE_FOREACH(sequence, event) { handle(&event->body); }
}

// Builds an object in a buffer of fixed size. The atom's own size says how much of it is used, and
// send() copies no more than that. The frame must be popped after the last property, since it
// keeps the object's size up to date while properties are added.
static AtomMemory message(const char *type, const std::function<void(LV2_Atom_Forge &)> &write) {
    AtomMemory memory(MessagePort::LeastBytes / sizeof(uint64_t));
    LV2_Atom_Forge forge;
    lv2_atom_forge_init(&forge, Uris::map());
    lv2_atom_forge_set_buffer(&forge, reinterpret_cast<uint8_t *>(memory.data()), MessagePort::LeastBytes);
    LV2_Atom_Forge_Frame frame;
    lv2_atom_forge_object(&forge, &frame, 0, Uris::number(type));
    write(forge);
    lv2_atom_forge_pop(&forge, &frame);
    return memory;
}

AtomMemory messageWithFile(const QString &property, const QString &path) {
    // The lambda owns the UTF-8 bytes, so they outlive the writing. Their length is counted in
    // bytes, not in characters.
    return message(LV2_PATCH__Set, [&, bytes = path.toUtf8()](LV2_Atom_Forge &forge) {
        lv2_atom_forge_key(&forge, Uris::number(LV2_PATCH__property));
        lv2_atom_forge_urid(&forge, Uris::number(property.toUtf8()));
        lv2_atom_forge_key(&forge, Uris::number(LV2_PATCH__value));
        lv2_atom_forge_path(&forge, bytes, uint32_t(bytes.size()));
    });
}

AtomMemory messageAskingForFiles() {
    return message(LV2_PATCH__Get, [](LV2_Atom_Forge &) {});
}

/// Returns null if the message isn't an object of that type.
static const LV2_Atom_Object *object(const LV2_Atom *message, const char *type) {
    const auto *const object = reinterpret_cast<const LV2_Atom_Object *>(message);
    // The object's type is read only after the atom has turned out to be an object, since other
    // atoms have different contents there.
    const bool isOne =
        message->type == Uris::number(LV2_ATOM__Object) && object->body.otype == Uris::number(type);
    return isOne ? object : nullptr;
}

// Understands two forms: a Set message with one property and its value, and a Put message whose
// body holds many. Values that aren't paths are skipped, and other messages give an empty list.
std::vector<std::pair<uint32_t, QString>> filesIn(const LV2_Atom *message) {
    std::vector<std::pair<uint32_t, QString>> files;
    const auto add = [&](uint32_t property, const LV2_Atom *value) {
        const auto *const text = static_cast<const char *>(LV2_ATOM_BODY_CONST(value));
        // The size of a path includes its final null byte, at which strnlen stops: "a.wav" has
        // size 6 and gives 5 characters. The size is also the limit if that byte is missing.
        if (value->type == Uris::number(LV2_ATOM__Path))
            files.emplace_back(property, QString::fromUtf8(text, qsizetype(strnlen(text, value->size))));
    };
    if (const auto *const set = object(message, LV2_PATCH__Set)) {
        const LV2_Atom *property = nullptr, *value = nullptr;
        // The 0 ends the list of keys. Keys that aren't found leave their pointers null.
        lv2_atom_object_get(set, Uris::number(LV2_PATCH__property), &property, Uris::number(LV2_PATCH__value),
                            &value, 0);
        if (property && value && property->type == Uris::number(LV2_ATOM__URID))
            add(reinterpret_cast<const LV2_Atom_URID *>(property)->body, value);
    } else if (const auto *const put = object(message, LV2_PATCH__Put)) {
        const LV2_Atom *body = nullptr;
        lv2_atom_object_get(put, Uris::number(LV2_PATCH__body), &body, 0);
        if (body && body->type == Uris::number(LV2_ATOM__Object))
            LV2_ATOM_OBJECT_FOREACH(reinterpret_cast<const LV2_Atom_Object *>(body), entry) {
                add(entry->key, &entry->value);
            }
    }
    return files;
}

bool saysStateChanged(const LV2_Atom *message) {
    return object(message, LV2_STATE_PREFIX "StateChanged") != nullptr;
}
