#include "app/document/QMSoundDocument.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/desktop/CommandAction.h"
#include "platform/system/UserDefaults.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"
#include "tests/driver/Units.h"

#include <QMenu>
#include <QMenuBar>
#include <cxxabi.h>

using platform::CommandAction;
using platform::CommandItem;
using platform::CommandState;
using platform::CommandTarget;

static QString classOf(const CommandTarget &target) {
    char *const name = abi::__cxa_demangle(typeid(target).name(), nullptr, nullptr, nullptr);
    const QString read = name;
    std::free(name);
    return read;
}

/// The menu is a text such as "File > Open Recent > ".
using Visitor = std::function<void(const CommandItem &entry, const QString &menu)>;

static void visit(const QList<QAction *> &actions, const QString &menu, const Visitor &see) {
    for (const QAction *action : actions) {
        if (const QMenu *inner = action->menu())
            visit(inner->actions(), menu + inner->title().remove('&') + " > ", see);
        else if (const auto *entry = dynamic_cast<const CommandAction *>(action))
            see(entry->item(), menu);
    }
}

static void visitMenus(const Visitor &see) {
    QMenuBar bar;
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(&bar);
    visit(bar.actions(), {}, see);
}

/// Returns the target that a menu entry names, or null if the targets on the road are asked.
static CommandTarget *targetInMenus(const CommandItem &item, const QString &wantedClass) {
    CommandTarget *found = nullptr;
    visitMenus([&](const CommandItem &entry, const QString &) {
        if (!found && entry.target && entry.command == item.command && entry.tag == item.tag &&
            (wantedClass.isEmpty() || classOf(*entry.target) == wantedClass))
            found = entry.target;
    });
    return found;
}

/// Returns the beginning of the road for the chosen document, and brings its window to the front.
static CommandTarget *firstOnTheRoad(const Driver &driver) {
    const auto &document = driver.chosen();
    if (!document)
        return platform::firstTarget();
    if (!document->window())
        return document.get();
    document->window()->activateWindow();
    QCoreApplication::processEvents();
    return platform::firstTarget(document->window());
}

static QString perform(Driver &driver, Words &words) {
    CommandItem item = {.command = words.next("A command of the menus")};
    item.tag = words.wholeNumber().value_or(0);
    const QString wantedClass = words.atEnd() || words.atJson() ? QString() : words.next("A class");
    QVariant given = words.atEnd() ? QVariant() : words.json();
    if (item.command == "applyAU:")
        item.tag = takeUnit(given);
    driver.dialogs().forgetAlert();
    driver.dialogs().give(given);

    CommandTarget *first = firstOnTheRoad(driver);
    item.target = targetInMenus(item, wantedClass);
    while (!item.target && first && !wantedClass.isEmpty() && classOf(*first) != wantedClass)
        first = first->nextTarget();
    const CommandState state = platform::perform(item, first);
    if (state == CommandState::Unknown)
        throw Refusal{"Nobody knows " + item.command};
    if (state == CommandState::Disabled)
        throw Refusal{item.command + " is disabled"};
    driver.waitForWork();
    return driver.dialogs().outcome();
}

static QString inColumns(const QString &left, const QString &right) {
    const QString indented = '\n' + QString(44, ' ');
    return ' ' + left.leftJustified(42) + ' ' + QString(right).replace("\n", indented) + '\n';
}

static QString noteOn(CommandState state) {
    if (state == CommandState::Enabled)
        return {};
    return state == CommandState::Disabled ? " (disabled)" : " (no document for it is open)";
}

static QString help(Driver &driver, Words &) {
    QString text =
        " Each line is answered by \"ok\", \"ok VALUE\" or \"error WHY\". Lines before it, as these, "
        "begin with a blank.\n";
    for (const Lines::Line &line : Lines::all())
        text += inColumns(line.usage, line.purpose);
    text += " What the menus have:\n";
    CommandTarget *first = firstOnTheRoad(driver);
    visitMenus([&](CommandItem entry, const QString &menu) {
        const CommandState state = platform::commandState(entry, first);
        const QString tag = entry.tag ? ' ' + QString::number(entry.tag) : QString();
        const QString target = entry.target ? ' ' + classOf(*entry.target) : QString();
        text += inColumns("do " + entry.command + tag + target, menu + entry.title + noteOn(state));
    });
    return text.chopped(1);
}

static QString setDefault(Driver &, Words &words) {
    const QString key = words.next("A key");
    platform::UserDefaults::standard().setValue(key, words.json());
    return {};
}

static QString time(Driver &driver, Words &) { return QString::number(driver.milliseconds()); }

static const Lines lines = {
    {"do COMMAND [TAG] [CLASS] [{\"KEY\": VALUE}]",
     "Performs a command as the menus do, or gives it to an object of that class. A form that opens is\n"
     "cancelled, and the answer is \"form NAME {ALL ITS VALUES}\". With values, the form takes them and\n"
     "ends with OK; {} changes none. Several forms take [{}, {}], in their order. \"file\": PATH answers\n"
     "a file dialog, and \"answer\": BUTTON an alert.",
     perform},
    {"help", "Lists all lines, and the commands of the menus.", help},
    {"default KEY VALUE", "Changes a setting of the editor. The value is JSON.", setDefault},
    {"time", "Answers how many milliseconds the last line took.", time},
};
