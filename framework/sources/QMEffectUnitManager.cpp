/*
 * Turns names and settings, from a caller or from an archive, into effect units. Makers are asked
 * in the order in which they were added, and the first unit returned is taken. If there is none, a
 * placeholder holds the names and settings, so that they can be archived again. Decoding first
 * splits the stored identifier and then takes the same path.
 */
#include "framework/sources/QMEffectUnitManager.h"

#include <QCoreApplication>

namespace {

/// Replaces a unit that isn't installed.
class MissingUnit : public QMEffectUnit {
public:
    MissingUnit(const QString &name, const QString &manufacturer) :
        _name(name), _manufacturer(manufacturer) {}

    QString name() const override { return _name; }
    QString manufacturer() const override { return _manufacturer; }
    bool isInstalled() const override { return false; }
    QVariantMap settings() const override { return _settings; }
    void setSettings(const QVariantMap &settings) override { _settings = settings; }
    bool initialiseWithFormat(const platform::StreamDescription &) override { return false; }
    void process(const platform::AudioBuffers &, int64_t) override {}

protected:
    std::shared_ptr<QMEffectUnit> another() const override {
        return std::make_shared<MissingUnit>(_name, _manufacturer);
    }

private:
    const QString _name, _manufacturer;
    QVariantMap _settings;
};

} // namespace

QMEffectUnitManager &QMEffectUnitManager::sharedInstance() {
    // Constructed once, at the first call, even if several threads arrive together.
    static QMEffectUnitManager instance;
    return instance;
}

void QMEffectUnitManager::addMaker(const Maker &maker) {
    const std::lock_guard lock(_mutex);
    _makers.push_back(maker);
}

std::shared_ptr<QMEffectUnit> QMEffectUnitManager::unit(const QString &name, const QString &manufacturer,
                                                        const QVariantMap &settings) const {
    std::unique_lock lock(_mutex);
    // Makers run on a copy, after the lock is released: the mutex isn't recursive, so a maker that
    // called addMaker() or unit() would otherwise block itself.
    const std::vector<Maker> makers = _makers;
    lock.unlock();
    std::shared_ptr<QMEffectUnit> unit;
    for (size_t i = 0; i < makers.size() && !unit; i++)
        unit = makers[i](name, manufacturer, settings);
    if (!unit)
        unit = std::make_shared<MissingUnit>(name, manufacturer);
    unit->setSettings(settings);
    return unit;
}

/// Returns the name and the manufacturer of an archived unit. Both may contain the separator, so the name is
/// also stored separately. Older editions used another separator.
static std::pair<QString, QString> namesOf(const QString &identifier, const QString &name) {
    // Has to come first, because this separator contains the plain one: without a stored name,
    // "A-QM-B" would otherwise be split into "A" and "QM".
    if (const QStringList parts = identifier.split("-QM-"); parts.size() > 1)
        return {parts[0], parts[1]};
    // With the name "Lo-Fi", the identifier "Lo-Fi-B" gives the manufacturer "B", where the plain
    // split below would give "Lo" and "Fi".
    if (!name.isEmpty() && identifier.startsWith(name + '-'))
        return {name, identifier.mid(name.size() + 1)};
    if (const QStringList parts = identifier.split('-'); parts.size() > 1)
        return {parts[0], parts[1]};
    return {name.isEmpty() ? QCoreApplication::translate("QMEffectUnit", "Unknown Effect") : name, {}};
}

platform::ArchiveDecoders QMEffectUnitManager::decoders() const {
    // The decoder keeps a pointer to this manager and must not outlive it.
    const auto decode = [this](const platform::ArchiveDecoder &decoder) {
        const auto [name, manufacturer] =
            namesOf(decoder.value("QMIdentifier").toString(), decoder.value("QMAUName").toString());
        const auto unit = this->unit(name, manufacturer, decoder.value("QMSettings").toMap());
        unit->setBypass(decoder.value("QMBypass").toBool());
        return platform::archivedValue(unit);
    };
    return {{"QMAUWrapper", decode}, {"QMAUv3Wrapper", decode}};
}
