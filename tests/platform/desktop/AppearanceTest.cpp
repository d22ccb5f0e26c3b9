#include "platform/desktop/Appearance.h"

#include "platform/desktop/Contrast.h"
#include "platform/desktop/OutlinedStyle.h"
#include "tests/support/Desktop.h"

#include <QApplication>
#include <QDBusVariant>
#include <QPalette>
#include <QSignalSpy>
#include <QTemporaryFile>
#include <gtest/gtest.h>

using namespace platform;

namespace {

struct AppearanceTest : testing::Test {
    ~AppearanceTest() override { QApplication::setPalette(_before); }

    static void setColours(const QColor &window, const QColor &text) {
        QPalette palette(text, window, window, window, window, text, window);
        palette.setColor(QPalette::Disabled, QPalette::ButtonText, Qt::gray);
        QApplication::setPalette(palette);
    }

    const QPalette _before = QApplication::palette();
};

TEST_F(AppearanceTest, IsDarkWhenTextIsLighterThanItsWindow) {
    setColours(Qt::white, Qt::black);
    EXPECT_FALSE(Appearance::shared().isDark());
    const QSignalSpy changes(&Appearance::shared(), &Appearance::changed);
    setColours(Qt::black, Qt::white);
    EXPECT_EQ(changes.size(), 1);
    EXPECT_TRUE(Appearance::shared().isDark());
}

TEST_F(AppearanceTest, FollowsTheDesktopWhereQtDoesNot) {
    Desktop desktop;
    const auto prefer = [&](uint scheme) {
        desktop.answer = QVariant::fromValue(QDBusVariant(QVariant::fromValue(QDBusVariant(scheme))));
        QDBusMessage change = QDBusMessage::createSignal("/org/freedesktop/portal/desktop",
                                                         "org.freedesktop.portal.Settings", "SettingChanged");
        change << "org.freedesktop.appearance" << "color-scheme" << QVariant::fromValue(QDBusVariant(scheme));
        QDBusConnection("desktop").send(change);
    };
    constexpr uint None = 0, Dark = 1;
    OutlinedStyle::installIfNeeded();
    prefer(Dark);
    Appearance::shared().followDesktop();
    EXPECT_TRUE(comesTrue([] { return Appearance::shared().isDark(); }));
    prefer(None);
    EXPECT_TRUE(comesTrue([] { return !Appearance::shared().isDark(); }));
}

TEST_F(AppearanceTest, HintsInEmptyFieldsAreLegibleWhereTheDesktopHasNoColourForThem) {
    Appearance::shared();
    QPalette dark(Qt::white, Qt::black, Qt::gray, Qt::black, Qt::gray, Qt::white, Qt::black);
    dark.setColor(QPalette::PlaceholderText, Qt::black);
    QApplication::setPalette(dark);
    EXPECT_EQ(QApplication::palette().color(QPalette::PlaceholderText), QColor(255, 255, 255, 128));
    EXPECT_EQ(QApplication::palette().color(QPalette::Base), Qt::black);
    for (const auto &[text, window] : {std::pair(0x232629, 0xeff0f1), std::pair(0xe6e6e6, 0x353638)}) {
        setColours(QColor(QRgb(window)), QColor(QRgb(text)));
        const QColor hint = QApplication::palette().color(QPalette::PlaceholderText);
        EXPECT_GE(platform::contrast(platform::over(QRgb(window), hint), QRgb(window)), 4.5);
        EXPECT_LT(hint.alpha(), 200) << "it looks like a text";
    }
}

TEST_F(AppearanceTest, TintsIconsAndKeepsThemSharp) {
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">
                  <rect width="8" height="16" fill="currentColor"/>
                  <rect x="8" width="8" height="8" fill="#ff0000"/></svg>)");
    file.flush();
    const QIcon icon = tintedIcon(file.fileName());
    const auto colours = [&](QIcon::Mode mode) {
        const QImage image = icon.pixmap({16, 16}, 2.0, mode).toImage();
        EXPECT_EQ(image.size(), QSize(32, 32));
        // These pixels touch the edges on both sides. An enlarged picture would have mixed colours there.
        return QList<QColor>{image.pixelColor(15, 15), image.pixelColor(16, 15), image.pixelColor(16, 16)};
    };

    setColours(Qt::white, Qt::black);
    EXPECT_EQ(colours(QIcon::Normal), (QList<QColor>{Qt::black, Qt::red, Qt::transparent}));
    EXPECT_EQ(colours(QIcon::Disabled), (QList<QColor>{Qt::gray, Qt::gray, Qt::transparent}));
    setColours(Qt::black, Qt::white);
    EXPECT_EQ(colours(QIcon::Normal), (QList<QColor>{Qt::white, Qt::red, Qt::transparent}));
}

} // namespace
