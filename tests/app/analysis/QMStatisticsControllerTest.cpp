/*
 * Checks the statistics dialog: the text it shows, measuring again with another window length, and
 * its keys. The dialog starts with finished results, and only a new length makes it measure by
 * itself.
 */
#include "app/analysis/QMStatisticsController.h"

#include "framework/controls/QMTableView.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QClipboard>
#include <QSpinBox>

/// Measures a sound of two seconds, of which only the first half is loud.
TEST(QMStatisticsController, MeasuresAnewWithAnotherWindow) {
    // The value 16384 is half of full scale, or -6.0 dB. The silent half has windows without any
    // power, whose level is -inf.
    const QMSoundData data = steady(16384, 22050, 2).joined(steady(0, 22050, 2));
    // The temporary task controller lives until the end of this statement, and so as long as the
    // measuring.
    auto *dialog = new QMStatisticsController(
        data, {}, *statisticsOf(data, {}, 4410, *std::make_shared<QMTaskController>()));
    dialog->runNonmodal();
    activate(*dialog);
    const auto lines = [dialog] { return dialog->text().split('\n'); };
    EXPECT_EQ(lines()[2], "Peak amplitude\t-6.0 dB\t-6.0 dB");
    EXPECT_EQ(lines()[4], "Minimum RMS power\t-inf dB\t-inf dB");
    EXPECT_EQ(lines().size(), 9); // the last one is empty

    auto *table = dialog->findChild<QMTableView *>();
    // Only one window of that length fits into the sound.
    type(dialog->findChild<QSpinBox *>(), "1000", Qt::Key_Return);
    // Return confirms the number and must not close the dialog.
    EXPECT_TRUE(dialog->isVisible());
    // The table is disabled until the new results are there. The single window holds the loud half
    // and the silent one, so its power is (0.25 + 0) / 2 = 0.125, or -9.0 dB.
    EXPECT_TRUE(comesTrue([&] {
        return table->isEnabled() && lines()[4] == "Minimum RMS power\t-9.0 dB\t-9.0 dB";
    })) << dialog->text().toStdString();
    EXPECT_EQ(platform::UserDefaults::standard().integer("QMRmsWindowSize"), 1000);

    table->setFocus();
    QTest::keyClick(table, Qt::Key_Tab);
    EXPECT_FALSE(table->hasFocus()) << "it keeps the keyboard";
    QTest::keyClick(dialog, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), dialog->text());
    dialog->close();
    // The length was stored as a default and is reset for other tests.
    platform::UserDefaults::standard().setValue("QMRmsWindowSize", {});
}
