#pragma once

#include <QString>
#include <cstdint>
#include <functional>
#include <lv2/atom/atom.h>
#include <utility>
#include <vector>

/// Memory with the alignment of any atom.
using AtomMemory = std::vector<uint64_t>;

inline const LV2_Atom *atomIn(const AtomMemory &memory) {
    return reinterpret_cast<const LV2_Atom *>(memory.data());
}

/// A port through which a unit receives or sends messages.
class MessagePort {
public:
    /// The size for units that don't say how much they need.
    static constexpr uint32_t LeastBytes = 1 << 16;

    MessagePort(bool isInput, uint32_t bytes);

    /// Returns the memory that the unit uses. Its address never changes.
    void *memory() { return _events.data(); }

    /// Passes a message to the unit with the next block.
    void send(const LV2_Atom *atom);
    /// Prepares the port for a block. Returns whether messages had been sent to it.
    bool begin();
    /// Calls a function with each message that the unit has sent during the block.
    void read(const std::function<void(const LV2_Atom *)> &handle) const;

private:
    uint32_t bytes() const { return uint32_t(_events.size() * sizeof(uint64_t)); }

    const bool _isInput;
    AtomMemory _events;  ///< a sequence of events
    AtomMemory _waiting; ///< atoms for the next block
};

// Return messages about the files with which a unit works. The URI of a property identifies each file.

AtomMemory messageWithFile(const QString &property, const QString &path);
AtomMemory messageAskingForFiles();
/// Returns the files in a message of a unit, by the numbers of their properties.
std::vector<std::pair<uint32_t, QString>> filesIn(const LV2_Atom *message);

/// Returns whether a message says that the state of the unit has changed.
bool saysStateChanged(const LV2_Atom *message);
