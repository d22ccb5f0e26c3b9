#include "app/units/UnitMenu.h"

#include "app/units/QMAudioUnitsHolder.h"
#include "platform/desktop/Mnemonics.h"

#include <QCoreApplication>
#include <QMap>
#include <QMenu>
#include <memory>

using Units = std::vector<QMAudioUnitsHolder>;

static constexpr size_t MostInMenu = 25;

static QString tr(const char *text) { return QCoreApplication::translate("UnitMenu", text); }

/// Names are shown as they are: "&" marks no key.
static QString plain(QString name) { return name.replace('&', "&&").replace('\t', ' '); }

static void addAll(QMenu &menu, const Units &units, const AddUnit &add) {
    for (const QMAudioUnitsHolder &unit : units)
        add(menu, plain(unit.name), unit);
    platform::addMnemonics(menu);
}

/// Each group is a submenu.
template <class Fill>
static void addGroups(QMenu &menu, const QMap<QString, Units> &groups, const Fill &fill) {
    for (const auto &[title, units] : groups.asKeyValueRange())
        fill(*menu.addMenu(plain(title)), units);
    platform::addMnemonics(menu);
}

template <class Title> static QMap<QString, Units> groupedBy(const Units &units, const Title &title) {
    QMap<QString, Units> groups;
    for (const QMAudioUnitsHolder &unit : units) {
        const QString group = title(unit);
        groups[group.isEmpty() ? tr("Others") : group].push_back(unit);
    }
    return groups;
}

static void addOfMaker(QMenu &menu, const Units &units, const AddUnit &add) {
    const auto kinds = groupedBy(units, [](const auto &unit) { return unit.kindName(); });
    if (units.size() <= MostInMenu || kinds.size() < 2)
        return addAll(menu, units, add);
    addGroups(menu, kinds, [&](QMenu &inner, const Units &ofKind) { addAll(inner, ofKind, add); });
}

static void addUnits(QMenu &menu, const Units &units, const AddUnit &add) {
    if (units.empty())
        menu.addAction(tr("No effect units are installed"))->setEnabled(false);
    const auto makers = groupedBy(units, [](const auto &unit) { return unit.manufacturer(); });
    if (makers.size() < 2)
        return addOfMaker(menu, units, add);
    addGroups(menu, makers, [&](QMenu &inner, const Units &ofMaker) { addOfMaker(inner, ofMaker, add); });
}

void showUnits(QMenu *menu, const AddUnit &add) {
    const qsizetype first = menu->actions().size();
    const auto shown = std::make_shared<std::optional<Units>>();
    QObject::connect(menu, &QMenu::aboutToShow, menu, [=] {
        const Units units = QMAudioUnitsHolder::allHolders();
        if (*shown == units)
            return;
        *shown = units;
        for (QAction *entry : menu->actions().mid(first)) {
            delete entry->menu();
            delete entry;
        }
        addUnits(*menu, units, add);
    });
}
