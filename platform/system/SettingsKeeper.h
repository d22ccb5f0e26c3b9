#pragma once

#include "platform/system/Files.h"
#include "platform/system/SettingsStore.h"

#include <QMap>
#include <thread>

namespace platform {

/// Holds the settings of all domains, and has a thread that writes what the program set and reads what others
/// wrote.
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

    const OpenFile _changed; ///< counts what the program set
    const OpenFile _ending;
    const OpenFile _watch; ///< of the folder
    std::mutex _lock;      ///< guards the stores
    QMap<QString, std::shared_ptr<SettingsStore>> _stores;
    std::thread _thread;
};

} // namespace platform
