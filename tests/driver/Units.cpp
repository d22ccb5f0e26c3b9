#include "tests/driver/Units.h"

#include "app/document/QMSoundDocument.h"
#include "app/units/QMAUController.h"
#include "app/units/QMAURackController.h"
#include "app/units/QMAUWrapper.h"
#include "app/units/QMAudioUnitsAction.h"
#include "app/units/QMEffectsArrayController.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QApplication>
#include <algorithm>

static QMAudioUnitsHolder unitWith(const QString &uri) {
    const auto unit = QMAudioUnitsHolder::holderForUri(uri);
    if (!unit)
        throw Refusal{"There is no unit " + uri};
    return *unit;
}

int takeUnit(QVariant &given) {
    QVariantMap settings = given.toMap();
    const QString uri = settings.take("unit").toString();
    if (uri.isEmpty())
        throw Refusal{"applyAU: takes {\"unit\": URI}"};
    given = settings;
    return QMAudioUnitsAction::tagOf(unitWith(uri));
}

static QVariantMap rackEntry(const QVariant &given) {
    QVariantMap values = given.typeId() == QMetaType::QString ? QVariantMap{{"unit", given}} : given.toMap();
    const QString uri = values.take("unit").toString();
    QMAUWrapper unit(unitWith(uri));
    unit.setSettings({{"params", QVariantMap{{"uri", uri}, {"values", values}}}});
    return entryOf(unit);
}

bool fillRack(QMGenericModalController &form, const QVariantMap &given) {
    auto *rack = qobject_cast<QMAURackController *>(&form);
    if (!rack)
        return false;
    QVariantList effects;
    for (const QVariant &effect : given["effects"].toList())
        effects += rackEntry(effect);
    if (effects.isEmpty())
        throw Refusal{"rack: takes {\"effects\": [URI or {\"unit\": URI, \"SYMBOL\": VALUE}]}"};
    rack->doSetSettings({{"effects", effects}});
    return true;
}

bool waitForUnit() {
    const auto isOpening = [](const QWidget *window) {
        const auto *controller = qobject_cast<const QMAUController *>(window);
        return controller && controller->isOpening();
    };
    if (!std::ranges::any_of(QApplication::topLevelWidgets(), isOpening))
        return false;
    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return true;
}

static QString units(Driver &, Words &) {
    QString text;
    for (const platform::InstalledUnit &unit : platform::InstalledUnits::allWaiting())
        text += ' ' + unit.uri + '\n';
    return text.chopped(1);
}

static QString setRack(Driver &driver, Words &words) {
    const auto &tracks = driver.document().tracks();
    const qint64 number = words.number("A track's number");
    if (number < 1 || number > qint64(tracks.size()))
        throw Refusal{"There is no such track"};
    Effects effects;
    while (!words.atEnd())
        effects.push_back(std::make_shared<QMAUWrapper>(unitWith(words.next("A unit"))));
    QMEffectsArrayController::setRack(driver.document(), tracks[size_t(number - 1)], effects, "Add Effects");
    return {};
}

static const Lines lines = {
    {"units",
     "Lists the effect units of this machine. do applyAU: {\"unit\": URI, \"SYMBOL\": VALUE} applies one,\n"
     "and do rack: {\"effects\": [URI or the same, ...]} several.",
     units},
    {"rack TRACK [URI...]", "Plays a track through these units. The topmost track is 1.", setRack},
};
