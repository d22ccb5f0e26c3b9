#include "app/units/QMAudioUnitsHolder.h"

#include <QCoreApplication>
#include <algorithm>

using Holders = std::vector<QMAudioUnitsHolder>;

static Holders holdersOf(std::vector<platform::InstalledUnit> units) {
    Holders holders;
    for (platform::InstalledUnit &unit : units)
        holders.push_back({std::move(unit)});
    return holders;
}

template <class Test> static std::optional<QMAudioUnitsHolder> find(const Test &test) {
    const Holders holders = holdersOf(platform::InstalledUnits::allWaiting());
    const auto found = std::ranges::find_if(holders, test);
    return found == holders.end() ? std::optional<QMAudioUnitsHolder>() : *found;
}

Holders QMAudioUnitsHolder::allHolders() { return holdersOf(platform::InstalledUnits::all()); }

std::optional<QMAudioUnitsHolder> QMAudioUnitsHolder::holderFor(const QString &identifier,
                                                                const QVariantMap &settings) {
    if (const QString uri = settings["params"].toMap()["uri"].toString(); !uri.isEmpty())
        return holderForUri(uri);
    return find([&](const QMAudioUnitsHolder &holder) { return holder.identifier() == identifier; });
}

std::optional<QMAudioUnitsHolder> QMAudioUnitsHolder::holderForName(const QString &name,
                                                                    const QString &manufacturer) {
    return find([&](const QMAudioUnitsHolder &holder) {
        return holder.name == name && holder.manufacturer() == manufacturer;
    });
}

std::optional<QMAudioUnitsHolder> QMAudioUnitsHolder::holderForUri(const QString &uri) {
    return find([&](const QMAudioUnitsHolder &holder) { return holder.uri == uri; });
}

QString QMAudioUnitsHolder::kindName() const { return kind; }

QString QMAudioUnitsHolder::identifier() const { return name + "-QM-" + manufacturer(); }

QString QMAudioUnitsHolder::prefsIdentifier() const {
    return "QMAUSettings-" + manufacturer() + ':' + name + ":v3";
}
