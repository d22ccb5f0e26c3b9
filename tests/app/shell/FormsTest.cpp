#include "platform/desktop/Forms.h"

#include "app/shell/Plugs.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/Settings.h"

#include <QAbstractButton>
#include <QDir>
#include <QLabel>
#include <gtest/gtest.h>

/// Without this test, only users who open a form would notice that it names an unknown widget, icon or
/// converter.
TEST(Forms, EachIsWhole) {
    static const bool isLoaded = (loadPlugs(), true); // registers widgets and converters of the plugs
    ASSERT_TRUE(isLoaded);
    static QStringList messages;
    const auto before = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext &, const QString &text) { messages << text; });
    const QStringList forms = QDir(":/forms").entryList({"*.ui"});
    EXPECT_GE(forms.size(), 4);
    for (const QString &file : forms) {
        SCOPED_TRACE(file.toStdString());
        QWidget window;
        platform::loadForm(QString(file).chopped(3), &window);
        platform::DictionarySettings settings;
        const platform::Binder binder(&window, &settings);
        EXPECT_EQ(messages.join('\n').toStdString(), "");
        messages.clear();

        for (const auto *button : window.findChildren<QAbstractButton *>())
            EXPECT_EQ(button->property("iconName").isValid(), !button->icon().isNull());
        for (const auto *label : window.findChildren<QLabel *>())
            EXPECT_TRUE(!label->text().contains('&') || label->buddy()) << label->text().toStdString();
    }
    qInstallMessageHandler(before);
}
