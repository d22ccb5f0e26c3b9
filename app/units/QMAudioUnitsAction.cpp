#include "app/units/QMAudioUnitsAction.h"

#include "app/units/Effects.h"
#include "app/units/QMAUController.h"
#include "app/units/QMAUWrapper.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/sources/QMEffectUnitManager.h"

static std::shared_ptr<QMEffectUnit> effectWith(const QVariantMap &settings) {
    return QMEffectUnitManager::sharedInstance().unit(
        settings["effect"].toString(), settings["manufacturer"].toString(), settings["data"].toMap());
}

QVariantMap QMAudioUnitsAction::settingsFor(const QMAudioUnitsHolder &unit) {
    return {
        {"effect", unit.name}, {"manufacturer", unit.manufacturer()}, {"data", QMAUWrapper(unit).settings()}};
}

static std::vector<QMAudioUnitsHolder> taggedUnits;

int QMAudioUnitsAction::tagOf(const QMAudioUnitsHolder &unit) {
    const auto tag = std::ranges::find(taggedUnits, unit) - taggedUnits.begin();
    if (size_t(tag) == taggedUnits.size())
        taggedUnits.push_back(unit);
    return int(tag);
}

void QMAudioUnitsAction::choose(int tag) { setSettings(settingsFor(taggedUnits[size_t(tag)])); }

QVariant QMAudioUnitsAction::recorded() const {
    const QVariantMap settings = this->settings().toMap();
    return QVariantMap{{"identifier", identifierOf(effect(), settings["manufacturer"].toString())},
                       {"settings", shown()}};
}

void QMAudioUnitsAction::setRecorded(const QVariantMap &recorded) {
    const auto [name, maker] = namesOf(recorded["identifier"].toString());
    setSettings(QVariantMap{{"effect", name}, {"manufacturer", maker}, {"data", recorded["settings"]}});
}

void QMAudioUnitsAction::setShown(const QVariantMap &shown) {
    QVariantMap settings = this->settings().toMap();
    settings["data"] = shown;
    setSettings(settings);
}

QString QMAudioUnitsAction::nameWithSettings(const QVariant &settings) const {
    return tr("Effect Unit %1").arg(settings.toMap()["effect"].toString());
}

QString QMAudioUnitsAction::taskName() const { return tr("Apply Effect Unit %1").arg(effect()); }

QMSettingsDialog *QMAudioUnitsAction::makeController() const {
    const auto unit = std::dynamic_pointer_cast<QMAUWrapper>(effectWith(settings().toMap()));
    return unit ? new QMAUController(unit) : nullptr;
}

void QMAudioUnitsAction::doSettings(QWidget *window, const std::function<void()> &changed) {
    if (_window) {
        _window->raise();
        return _window->activateWindow();
    }
    const auto unit = std::dynamic_pointer_cast<QMAUWrapper>(effectWith(settings().toMap()));
    if (!unit)
        return QMErrorPresenter::showMessage(notLoaded(effect()), {}, window);
    const auto self = std::static_pointer_cast<QMAudioUnitsAction>(shared_from_this());
    _window = new QMAUController(unit, QMAUController::Window);
    _window->showBeside(window, [self, unit, changed] {
        self->setShown(unit->settings());
        if (changed)
            changed();
    });
}

platform::Result<> QMAudioUnitsAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                             QMProcessing &task) const {
    return applyEffects({effectWith(settings().toMap())}, effect(), track, selected, task);
}
