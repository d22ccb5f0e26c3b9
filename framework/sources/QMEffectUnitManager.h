#pragma once

#include "framework/sources/QMEffectUnit.h"

#include <functional>
#include <mutex>
#include <vector>

/// Creates effect units from the data in documents. Features that provide units, such as a host of plug-ins,
/// add a maker when they are loaded. Thread-safe.
class QMEffectUnitManager {
public:
    /// Returns null if there is no such unit. Makers choose the names; the settings may identify the unit
    /// more exactly.
    using Maker = std::function<std::shared_ptr<QMEffectUnit>(
        const QString &name, const QString &manufacturer, const QVariantMap &settings)>;

    static QMEffectUnitManager &sharedInstance();

    void addMaker(const Maker &maker);

    /// Returns a unit with these settings. If no maker has it, the result keeps the settings and passes the
    /// sound on unchanged.
    std::shared_ptr<QMEffectUnit> unit(const QString &name, const QString &manufacturer,
                                       const QVariantMap &settings) const;

    /// Returns the decoders for archives that contain units.
    platform::ArchiveDecoders decoders() const;

private:
    mutable std::mutex _mutex; // guards _makers
    std::vector<Maker> _makers;
};
