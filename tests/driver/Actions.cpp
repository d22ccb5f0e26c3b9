#include "app/shell/Document.h"
#include "framework/effects/QMActionController.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QCoreApplication>
#include <QWidget>

static QMActionController &controller() { return QMActionController::sharedInstance(); }

static QList<QMRecordedAction> listIn(Words &words) {
    if (words.atEnd())
        return controller().actions();
    if (words.next({}) != "favourites")
        throw Refusal{"The other list is called favourites"};
    return controller().favourites();
}

static QMRecordedAction actionIn(Words &words) {
    const qint64 number = words.number("A number");
    const QList<QMRecordedAction> actions = listIn(words);
    if (number < 1 || number > actions.size())
        throw Refusal{"There is no such action"};
    return actions[number - 1];
}

static QString actions(Driver &, Words &words) {
    QVariantList stored;
    for (const QMRecordedAction &action : listIn(words))
        stored.append(action.stored());
    return jsonText(stored);
}

static QString repeat(Driver &driver, Words &words) {
    const QMRecordedAction action = actionIn(words);
    if (QWidget *window = driver.anyDocument().window())
        window->activateWindow();
    QCoreApplication::processEvents();
    if (!controller().canPerform(action))
        throw Refusal{action.name + " can't be done now"};
    driver.dialogs().forgetAlert();
    controller().perform(action);
    driver.waitForWork();
    return driver.dialogs().outcome();
}

static QString keep(Driver &, Words &words) {
    controller().setFavourites(controller().favourites() << actionIn(words));
    return {};
}

static QString forget(Driver &, Words &) {
    controller().clear();
    return {};
}

static const Lines lines = {
    {"actions [favourites]", "Lists the last actions, the newest at the end, or the favourites, as JSON.",
     actions},
    {"repeat-action NUMBER [favourites]",
     "Repeats one of the last actions, or of the favourites. The first one is 1.", repeat},
    {"keep-action NUMBER", "Adds one of the last actions to the favourites.", keep},
    {"clear-actions", "Clears the list of the last actions.", forget},
};
