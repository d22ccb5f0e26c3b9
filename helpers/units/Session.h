#pragma once

#include "helpers/units/Unit.h"
#include "helpers/units/View.h"
#include "platform/audio/units/UnitBlocks.h"
#include "platform/audio/units/UnitMessages.h"

/// Controls a unit's process: opens the unit at the first message, processes blocks of sound, carries out
/// messages, and reports changes.
class Session {
public:
    Session(const Description &description, const platform::UnitFiles &files);

    /// Returns when the editor has closed the socket.
    void run();

private:
    void open(const QVariantMap &message);
    void carryOut(const QVariantMap &message);
    void setView(unsigned long window);
    /// Waits that long for messages or sound. Returns false if there will be no more messages.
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
    bool _isShown = false; ///< the unit only displays something, and nobody waits for its sound
    std::unique_ptr<Unit> _unit;
    std::unique_ptr<View> _view; // must be destroyed before _unit
    int64_t _latency = 0;
    QVariantList _told; ///< the values and files that were last sent to the editor
    QVariant _change;   ///< the number of the editor's last change
    QSize _toldSize;
};
