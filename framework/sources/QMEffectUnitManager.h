#pragma once

#include "framework/sources/QMEffectUnit.h"

#include <functional>
#include <mutex>
#include <vector>

/// Makes effect units of what documents keep of them. Whoever has units to offer, such as a host of plug-ins,
/// adds a maker when it is loaded. Any thread may ask.
class QMEffectUnitManager {
public:
    /// Null: it has no such unit. The settings may tell more than the names, which makers choose as they
    /// like.
    using Maker = std::function<std::shared_ptr<QMEffectUnit>(
        const QString &name, const QString &manufacturer, const QVariantMap &settings)>;

    static QMEffectUnitManager &sharedInstance();

    void addMaker(const Maker &maker);

    /// With these settings. One that nobody has is a unit, too: it keeps them, and lets the sound pass.
    std::shared_ptr<QMEffectUnit> unit(const QString &name, const QString &manufacturer,
                                       const QVariantMap &settings) const;

    /// For the archives that hold units.
    platform::ArchiveDecoders decoders() const;

private:
    mutable std::mutex _mutex; // guards the list
    std::vector<Maker> _makers;
};
