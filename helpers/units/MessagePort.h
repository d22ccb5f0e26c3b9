#pragma once

#include <QString>
#include <cstdint>
#include <functional>
#include <lv2/atom/atom.h>
#include <utility>
#include <vector>

/// Memory that suits any atom.
using AtomMemory = std::vector<uint64_t>;

inline const LV2_Atom *atomIn(const AtomMemory &memory) {
    return reinterpret_cast<const LV2_Atom *>(memory.data());
}

/// A port through which a unit gets messages, or tells some.
class MessagePort {
public:
    /// What a unit gets that doesn't say how much it needs.
    static constexpr uint32_t LeastBytes = 1 << 16;

    MessagePort(bool isInput, uint32_t bytes);

    /// The memory that the unit works with. It stays where it is.
    void *memory() { return _events.data(); }

    /// Has a message come in with the next block.
    void send(const LV2_Atom *atom);
    /// Prepares the port for a block. Returns whether messages had been sent to it.
    bool begin();
    /// Calls the function with each message that the unit told during the block.
    void read(const std::function<void(const LV2_Atom *)> &handle) const;

private:
    uint32_t bytes() const { return uint32_t(_events.size() * sizeof(uint64_t)); }

    const bool _isInput;
    AtomMemory _events;  ///< a sequence
    AtomMemory _waiting; ///< atoms that are to come in
};

// Messages about the files that a unit works with, each by the URI of a property:

AtomMemory messageWithFile(const QString &property, const QString &path);
AtomMemory messageAskingForFiles();
/// Returns the files that a unit tells in a message, by the numbers of their properties.
std::vector<std::pair<uint32_t, QString>> filesIn(const LV2_Atom *message);

/// Returns whether a unit tells that it would be kept otherwise now.
bool saysStateChanged(const LV2_Atom *message);
