#include "app/shell/MainMenu.h"

#include "app/shell/QMVelmoraApplication.h"
#include "app/shell/RecentFiles.h"
#include "platform/base/FourChars.h"
#include "platform/desktop/CommandAction.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"

#include <QDesktopServices>
#include <QFile>
#include <QMainWindow>
#include <QMenuBar>
#include <QRegularExpression>
#include <QTextBrowser>
#include <gmock/gmock.h>

using platform::fourChars;
using platform::UserDefaults;
using testing::ElementsAre;

namespace {

QMVelmoraApplication &application() { return QMVelmoraApplication::sharedInstance(); }

/// Returns all entries that the user can choose, with those of submenus.
QList<QAction *> entriesOf(const QWidget &menu) {
    QList<QAction *> entries;
    for (QAction *action : menu.actions())
        if (action->menu())
            entries += entriesOf(*action->menu());
        else if (!action->isSeparator() && action->isVisible())
            entries += action;
    return entries;
}

/// Returns the entries that a menu shows, with "-" for each separator. Separators without entries on both
/// sides are hidden.
QStringList shownIn(QMenu &menu) {
    menu.ensurePolished();
    QStringList shown;
    for (QAction *action : menu.actions())
        if (!menu.actionGeometry(action).isEmpty())
            shown += action->isSeparator() ? "-" : action->text().section('\t', 0, 0);
    return shown;
}

/// A window with the editor's menu bar, in front.
struct Window : QMainWindow {
    Window() {
        application().mainMenu().showIn(menuBar());
        activate(*this);
    }
    QAction *entry(const QString &title) const {
        for (QAction *action : entriesOf(*menuBar()))
            if (action->text().section('\t', 0, 0).remove('&') == title)
                return action;
        throw std::invalid_argument("no such entry: " + title.toStdString());
    }
};

struct Open {
    explicit Open(MainMenu::Tag tag) : menu(application().mainMenu().menuForTag(tag)) { menu->popup({}); }
    ~Open() { menu->close(); }
    QMenu *menu;
};

} // namespace

/// Returns whether a menu may have a key. The sound window and text fields use the others.
static bool isFree(const QString &key) {
    static const QRegularExpression free(R"(^(F\d+|Alt\+(?![1-4+-]$).+|Ctrl\+(?![DEK]$).+)$)");
    static const QRegularExpression moving(
        "(Left|Right|Up|Down|Home|End|PgUp|PgDown|Tab|Space|Del|Backspace)$");
    return free.match(key).hasMatch() && !moving.match(key).hasMatch();
}

TEST(MainMenu, HasNoKeyTwiceAndNoTextThatStandsForAnother) {
    forgetRecentFiles(); // the names of the user's files may be equal to other entries
    const Window window;
    QStringList keys;
    for (QAction *menu : window.menuBar()->actions())
        keys += QKeySequence::mnemonic(menu->text()).toString();
    for (QAction *entry : entriesOf(*window.menuBar())) {
        SCOPED_TRACE(entry->text().toStdString());
        EXPECT_TRUE(dynamic_cast<platform::CommandAction *>(entry))
            << "or it is never grey, and does nothing";
        for (const QKeySequence &key : entry->shortcuts()) {
            keys += key.toString();
            EXPECT_TRUE(isFree(keys.last())) << keys.last().toStdString();
        }
        const QString title = entry->text().section('\t', 0, 0).remove('&');
        EXPECT_EQ(QCoreApplication::translate("MainMenu", title.toUtf8()), title);
        EXPECT_FALSE(title[0].isLower());
    }
    EXPECT_GT(keys.size(), 40);
    for (const QString &key : keys)
        EXPECT_EQ(keys.count(key), 1) << key.toStdString();
}

TEST(MainMenu, OffersOnlyWhatSomebodyDoes) {
    const Window window;
    const Open file(MainMenu::File);
    EXPECT_FALSE(window.entry("Save")->isEnabled());
    EXPECT_TRUE(window.entry("Close")->isEnabled());
    EXPECT_TRUE(window.entry("Quit")->isEnabled());
}

TEST(MainMenu, MarksWhatTheWindowsShow) {
    const Window window;
    const auto marked = [&](const QStringList &titles) {
        const Open view(MainMenu::View);
        QStringList marked;
        for (const QString &title : titles)
            if (window.entry(title)->isChecked())
                marked += title;
        return marked;
    };
    const QStringList titles{"Show Markers", "Show Envelopes", "Volume Envelope", "Panning Envelope"};
    EXPECT_THAT(marked(titles), ElementsAre("Show Markers", "Show Envelopes", "Volume Envelope"));
    window.entry("Panning Envelope")->trigger();
    window.entry("Show Markers")->trigger();
    EXPECT_THAT(marked(titles), ElementsAre("Show Envelopes", "Panning Envelope"));
    window.entry("Show Envelopes")->trigger();
    window.entry("Show Markers")->trigger();
    EXPECT_THAT(marked(titles), ElementsAre("Show Markers", "Panning Envelope"));
}

TEST(MainMenu, SortsTheEntriesOfFeaturesByTheirPlace) {
    MainMenu menu(&application());
    const auto add = [&](const QString &title, quint32 place) {
        return menu.createMenuItem(place, title, "apply:", &application());
    };
    QMenu &effects = *menu.menuForTag(MainMenu::Effects);
    add("Generators", fourChars("newg"));
    add("Interpolate", fourChars("repa"));
    add("Reverse", fourChars("newe"));
    add("Denoising", fourChars("repa"));
    add("Equalizers", fourChars("newe"));
    EXPECT_THAT(shownIn(effects),
                ElementsAre("Reverse", "Equalizers", "-", "Interpolate", "Denoising", "-", "Generators"));

    add("Install VVD...", fourChars("newp"));
    EXPECT_EQ(shownIn(*menu.menuForTag(MainMenu::Edit)).last(), "Install VVD...");
    EXPECT_TRUE(add("Nowhere", fourChars("none"))->associatedObjects().isEmpty());
}

TEST(MainMenu, OpensTheHelpThatSettingsAdd) {
    struct Browser : QTextBrowser {
        QVariant loadResource(int, const QUrl &url) override { return url.toString(); }
    } browser;
    QDesktopServices::setUrlHandler("help", &browser, "setSource");
    QDesktopServices::setUrlHandler("file", &browser, "setSource");

    UserDefaults &defaults = UserDefaults::standard();
    const QVariantMap forum{{"QMType", "URL"}, {"QMLocation", "help:forum"}};
    defaults.setValue("QMAdditionalHelpItems", QVariantList{"Tips & Tricks", "--", "Forum"});
    const QVariantMap tips{{"QMType", "Resource"}, {"QMName", "UserDefaults"}, {"QMExtension", "plist"}};
    defaults.setValue("QMAdditionalHelpResources", QVariantList{tips, QVariantMap(), forum});
    const MainMenu menu(&application());
    QMenu &help = *menu.menuForTag(MainMenu::Help);
    EXPECT_THAT(shownIn(help), ElementsAre("Velmora Pro Help", "Check for Updates...", "Tips && Tricks", "-",
                                           "Forum", "-", "About Velmora Pro"));
    const auto contentOf = [](const QString &path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : "not there";
    };
    const auto opened = [&](const QString &title) {
        for (QAction *entry : entriesOf(help))
            if (entry->text() == title)
                entry->trigger();
        return browser.toPlainText();
    };
    EXPECT_EQ(opened("Forum"), "help:forum");
    const QString copy = QUrl(opened("Tips && Tricks")).toLocalFile();
    EXPECT_EQ(contentOf(copy), contentOf(":/UserDefaults.plist"));

    QDesktopServices::unsetUrlHandler("help");
    QDesktopServices::unsetUrlHandler("file");
    defaults.setValue("QMAdditionalHelpItems", {});
    defaults.setValue("QMAdditionalHelpResources", {});
}
