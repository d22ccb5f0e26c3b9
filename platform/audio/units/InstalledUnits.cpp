/*
 * Keeps one list of the installed effect units for the whole program and renews it in the
 * background. The first request fills the list from a cache file and starts a task, in which a
 * separate process is sent the stamp of that cache and may answer with a new list. Such a list
 * replaces both the cache and the list in memory. Afterwards the task marks the check as done,
 * releases those who wait for it and posts the notification, even if the renewal failed.
 */
#include "platform/audio/units/InstalledUnits.h"

#include "platform/audio/units/UnitProcess.h"
#include "platform/base/Log.h"
#include "platform/events/Notifications.h"
#include "platform/events/Threads.h"
#include "platform/system/Folders.h"

#include <QCborValue>
#include <algorithm>
#include <atomic>
#include <mutex>
#include <tuple>

namespace platform {

namespace {

/// Enough to read the descriptions of thousands of units from a slow disk.
constexpr int ListingPatience = 60'000; // milliseconds

std::vector<InstalledUnit> unitsIn(const QVariantMap &list) {
    std::vector<InstalledUnit> units;
    for (const QVariant &entry : list["units"].toList()) {
        const QVariantMap unit = entry.toMap();
        units.push_back({unit["uri"].toString(), unit["name"].toString(), unit["maker"].toString(),
                         unit["kind"].toString(), unit["inputs"].toInt(), unit["outputs"].toInt()});
    }
    std::ranges::sort(units, [](const InstalledUnit &a, const InstalledUnit &b) {
        const int makers = a.maker.localeAwareCompare(b.maker);
        // Holds the first comparison that isn't 0: units of one maker are ordered by name, and
        // only units with equal maker and name by URI.
        const int names = makers ? makers : a.name.localeAwareCompare(b.name);
        return names ? names < 0 : a.uri < b.uri;
    });
    return units;
}

class List {
public:
    static List &shared() {
        static List list;
        return list;
    }

    std::vector<InstalledUnit> units() {
        const std::lock_guard lock(_mutex);
        // The exchange returns the old value, so only the first call reads the cache and starts
        // the check.
        if (!std::exchange(_isKnown, true)) {
            const QVariantMap kept = readCache();
            _units = unitsIn(kept);
            async([this, stamp = kept["stamp"].toString()] {
                // The order matters: whoever sees the check as done, or gets the notification,
                // must find the renewed list.
                renew(stamp);
                _isChecked = true;
                _checked.finish();
                Notifications::post(InstalledUnits::Changed, nullptr);
            });
        }
        return _units;
    }

    // Returns only after units() has started the check. Must be called without the lock, which
    // renew() needs to replace the list.
    void waitForCheck() { _checked.wait(); }
    bool isChecked() const { return _isChecked; }

private:
    static Result<QString> cacheFile() {
        Result<QString> folder = temporaryFolder();
        if (folder)
            *folder += "/EffectUnits";
        return folder;
    }

    // Any failure gives an empty map, so the list starts without units until the check is done.
    static QVariantMap readCache() {
        const Result<QString> path = cacheFile();
        const Result<QByteArray> bytes = path ? readFile(*path) : path.error();
        return bytes ? QCborValue::fromCbor(*bytes).toVariant().toMap() : QVariantMap();
    }

    void renew(const QString &stamp) {
        const auto process = UnitProcess::start({});
        const auto list = process && (*process)->send({{"stamp", stamp}})
                              ? (*process)->receive(ListingPatience)
                              : std::nullopt;
        if (!list)
            qCWarning(logger) << "The effect units of this machine could not be listed.";
        // Without an answer, or with one that has no units, the list from the cache stays in use.
        if (!list || !list->contains("units"))
            return;
        if (const Result<QString> path = cacheFile())
            if (const auto kept = writeFile(*path, QCborValue::fromVariant(*list).toCbor()); !kept)
                qCWarning(logger) << kept.error().text;
        {
            // Locked only for the replacement: writing the file and forgetUnits(), which waits for
            // a process to end, would hold up callers of units().
            const std::lock_guard lock(_mutex);
            _units = unitsIn(*list);
        }
        UnitProcess::forgetUnits();
    }

    std::mutex _mutex; // guards the following members
    bool _isKnown = false;
    std::vector<InstalledUnit> _units;
    std::atomic<bool> _isChecked = false;
    const Completion _checked;
};

} // namespace

std::vector<InstalledUnit> InstalledUnits::all() { return List::shared().units(); }

bool InstalledUnits::areKnown() {
    all(); // starts the check
    return List::shared().isChecked();
}

std::vector<InstalledUnit> InstalledUnits::allWaiting() {
    // Starts the check, without which the wait might not end; the second call then fetches the
    // renewed list.
    all();
    List::shared().waitForCheck();
    return all();
}

} // namespace platform
