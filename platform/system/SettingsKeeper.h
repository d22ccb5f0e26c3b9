#pragma once

#include "platform/system/Files.h"
#include "platform/system/SettingsStore.h"

#include <QMap>
#include <thread>

namespace platform {

/// Holds the settings of all domains, with a thread that saves the program's changes and reads those of other
/// programs.
class SettingsKeeper {
public:
    static SettingsKeeper &shared();

    std::shared_ptr<SettingsStore> store(const QString &domain);

private:
    SettingsKeeper();
    void watchFolder() const;
    void run();
    bool synchronizeAll();
    void end();

    const OpenFile _changed; ///< an event file that counts changes by this program
    const OpenFile _ending;
    const OpenFile _watch; ///< watches the folder of settings
    std::mutex _lock;      ///< guards the stores
    QMap<QString, std::shared_ptr<SettingsStore>> _stores;
    std::thread _thread;
};

} // namespace platform
