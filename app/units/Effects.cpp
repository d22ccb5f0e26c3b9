/*
 * Turns effects into entries that can be stored, turns entries back into effects, and applies a
 * list of effects to a track. An entry names its unit by an identifier that joins name and maker,
 * which is split again to look the unit up. Applying checks the whole list first and then runs it
 * as a single chain.
 */
#include "app/units/Effects.h"

#include "framework/effects/ApplyToTrack.h"
#include "framework/sources/QMEffectChain.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/audio/units/InstalledUnits.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QLocale>

static constexpr QLatin1String Joint("-QM-");

namespace {
// Free functions have no tr() of their own. This gives them one, with "Effects" as the context of
// the translations.
struct RackTexts {
    Q_DECLARE_TR_FUNCTIONS(Effects)
};
} // namespace

QString identifierOf(const QString &name, const QString &maker) { return name + Joint + maker; }

// Searches from the end, so a name may contain the joint but a maker may not: "A-QM-B-QM-C" gives
// "A-QM-B" and "C". Without a joint, left(-1) returns the whole text as the name, and the maker is
// empty.
std::pair<QString, QString> namesOf(const QString &identifier) {
    const qsizetype joint = identifier.lastIndexOf(Joint);
    return {identifier.left(joint), joint < 0 ? QString() : identifier.mid(joint + Joint.size())};
}

QVariantMap entryOf(const QMEffectUnit &effect) {
    return {{"identifier", identifierOf(effect.name(), effect.manufacturer())},
            {"settings", effect.settings()}};
}

std::shared_ptr<QMEffectUnit> effectFor(const QVariantMap &entry) {
    const auto [name, maker] = namesOf(entry["identifier"].toString());
    return QMEffectUnitManager::sharedInstance().unit(name, maker, entry["settings"].toMap());
}

QString notLoaded(const QString &names) {
    return RackTexts::tr("The effect unit %1 could not be loaded.").arg(names) + ' ' +
           RackTexts::tr("Install it, then try again.");
}

platform::Result<> applyEffects(const Effects &effects, const QString &name, QMTrack &track,
                                const QMSoundSelection &selected, QMProcessing &task) {
    platform::InstalledUnits::allWaiting(); // after this, each effect knows whether it is installed
    QStringList missing;
    // Collects all missing names before giving up, so that the user sees them in one message and
    // the track is still untouched.
    for (const auto &effect : effects)
        if (!effect->isInstalled())
            missing += effect->name();
    if (!missing.isEmpty())
        return platform::errorWithText(notLoaded(QLocale().createSeparatedList(missing)));
    const auto chain = std::make_shared<QMEffectChain>(effects);
    chain->setNeedsAll(true);
    chain->setEffectName(name);
    return applyToTrack(*chain, track, selected, task);
}
