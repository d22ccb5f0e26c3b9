#pragma once

#include "helpers/units/Unit.h"
#include "helpers/units/View.h"
#include "platform/audio/units/UnitBlocks.h"
#include "platform/audio/units/UnitMessages.h"

/// The life of a unit's process: from the message that opens the unit on, it works on blocks of sound,
/// carries out messages, and tells what has changed.
class Session {
public:
    Session(const Description &description, const platform::UnitFiles &files);

    /// Until the editor has closed the socket.
    void run();

private:
    void open(const QVariantMap &message);
    void carryOut(const QVariantMap &message);
    void setView(unsigned long window);
    /// Waits so long for messages, or for sound too. No: there will be no more.
    bool listen(int milliseconds);

    bool work();
    void runBlock();
    void runBlocks();
    bool show();
    void tellChanges();
    void tell(const QVariantMap &message) const;

    const Description _description;
    const platform::UnitFiles _files;
    platform::UnitBlocks &_blocks;
    bool _isShown = false; ///< somebody looks at it, and nobody waits for its sound
    std::unique_ptr<Unit> _unit;
    std::unique_ptr<View> _view; // goes before the unit
    int64_t _latency = 0;
    QVariantList _told; ///< the values and files that the editor knows
    QVariant _change;   ///< the number of the last one that the editor has asked for
    QSize _toldSize;
};
