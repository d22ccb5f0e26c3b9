#include "app/units/UnitMenu.h"

#include "app/units/QMAudioUnitsHolder.h"
#include "platform/base/Text.h"
#include "platform/desktop/Mnemonics.h"
#include "platform/events/Threads.h"

#include <QCoreApplication>
#include <QMap>
#include <QMenu>
#include <QPointer>
#include <QScreen>
#include <algorithm>
#include <utility>

using Units = std::vector<QMAudioUnitsHolder>;

static constexpr size_t MostInMenu = 25;

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(UnitMenu)
};
} // namespace

/// Returns packages with effect units. All distributions that have them use the same names.
static QString someUnits() { return Texts::tr("Install mda-lv2, x42-plugins or lsp-plugins-lv2"); }

QString hintWithoutEffects() {
    const bool isNone = platform::InstalledUnits::areKnown() && platform::InstalledUnits::all().empty();
    return isNone ? Texts::tr("No effect units are installed") + ".\n" + someUnits() + '.'
                  : Texts::tr("Add an effect with +");
}

static void addAll(QMenu &menu, const Units &units, const AddUnit &add) {
    for (const QMAudioUnitsHolder &unit : units)
        add(menu, platform::asTitle(unit.name), unit);
    platform::addMnemonics(menu);
}

/// Adds a submenu for each group.
template <class Fill>
static void addGroups(QMenu &menu, const QMap<QString, Units> &groups, const Fill &fill) {
    for (const auto &[title, units] : groups.asKeyValueRange())
        fill(*menu.addMenu(platform::asTitle(title)), units);
    platform::addMnemonics(menu);
}

template <class Title> static QMap<QString, Units> groupedBy(const Units &units, const Title &title) {
    QMap<QString, Units> groups;
    for (const QMAudioUnitsHolder &unit : units) {
        const QString group = title(unit);
        groups[group.isEmpty() ? Texts::tr("Others") : group].push_back(unit);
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
    const auto makers = groupedBy(units, [](const auto &unit) { return unit.manufacturer(); });
    if (makers.size() < 2)
        return addOfMaker(menu, units, add);
    addGroups(menu, makers, [&](QMenu &inner, const Units &ofMaker) { addOfMaker(inner, ofMaker, add); });
}

/// Moves an open menu that has grown back onto the screen.
static void keepOnScreen(QMenu &menu) {
    const QRect screen = menu.screen()->availableGeometry();
    QRect place(menu.pos(), menu.sizeHint());
    place.moveBottom(std::min(place.bottom(), screen.bottom()));
    place.moveRight(std::min(place.right(), screen.right()));
    menu.move(std::max(place.left(), screen.left()), std::max(place.top(), screen.top()));
}

namespace {

/// The entries for units at the end of a menu.
class UnitEntries : public QObject {
public:
    UnitEntries(QMenu *menu, const AddUnit &add) :
        QObject(menu), _menu(*menu), _first(menu->actions().size()), _add(add) {
        connect(menu, &QMenu::aboutToShow, this, &UnitEntries::update);
    }

private:
    /// Updates the entries, and once more when the installed units are known, which takes a while.
    void update() {
        const bool isFinal = std::exchange(_hasLooked, true);
        show(QMAudioUnitsHolder::allHolders(),
             isFinal ? Texts::tr("No effect units are installed") : Texts::tr("Looking for effect units..."));
        if (isFinal)
            return;
        platform::async([self = QPointer(this)] {
            platform::InstalledUnits::allWaiting();
            platform::inMainAsync([self] {
                if (!self || self->isUsed())
                    return;
                self->update();
                if (self->_menu.isVisible())
                    keepOnScreen(self->_menu);
            });
        });
    }

    /// Returns whether the user has opened a submenu.
    bool isUsed() const {
        return std::ranges::any_of(_menu.actions(), [](const QAction *entry) {
            return entry->menu() && entry->menu()->isVisible();
        });
    }

    void show(const Units &units, const QString &whenEmpty) {
        if (!units.empty() && units == _shown)
            return;
        _shown = units;
        for (QAction *entry : _menu.actions().mid(_first)) {
            if (entry->menu())
                delete entry->menu(); // which owns its entry
            else
                delete entry;
        }
        if (!units.empty())
            return addUnits(_menu, units, _add);
        _menu.addAction(whenEmpty)->setEnabled(false);
        if (platform::InstalledUnits::areKnown())
            _menu.addAction(someUnits())->setEnabled(false);
    }

    QMenu &_menu;
    const qsizetype _first;
    const AddUnit _add;
    Units _shown;
    bool _hasLooked = false;
};

} // namespace

void showUnits(QMenu *menu, const AddUnit &add) { new UnitEntries(menu, add); }
