#include "app/units/QMAUController.h"
#include "app/units/QMAUWrapper.h"
#include "platform/base/PropertyList.h"
#include "platform/desktop/Settings.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Hands.h"
#include "tests/support/TestUnits.h"

#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QSlider>
#include <QTemporaryDir>
#include <QWheelEvent>
#include <gtest/gtest.h>

namespace {

struct UnitWindow : testing::Test {
    UnitWindow() :
        unit(std::make_shared<QMAUWrapper>(*QMAudioUnitsHolder::holderForUri("urn:test:level"))),
        dialog(new QMAUController(unit)) {
        dialog->runNonmodal();
        EXPECT_TRUE(comesTrue([&] { return dialog->isVisible(); }));
    }
    ~UnitWindow() override {
        delete dialog;
        platform::UserDefaults::standard().setValue(unit->holder().prefsIdentifier(), {});
        platform::UserDefaults::standard().setValue(unit->holder().prefsIdentifier() + "-Current", {});
    }

    double level() const { return unit->settings()["params"].toMap()["values"].toMap()["level"].toDouble(); }

    QPushButton *presetButton() const {
        for (auto *button : dialog->findChildren<QPushButton *>())
            if (button->menu())
                return button;
        return nullptr;
    }

    void choosePreset(const QString &entry) const {
        QMenu *menu = presetButton()->menu();
        Q_EMIT menu->aboutToShow();
        for (QAction *action : menu->actions())
            if (action->text().remove('&') == entry)
                return action->trigger();
        ADD_FAILURE() << entry.toStdString();
    }

    /// Chooses an entry of the menu of presets, and then a file in the panel that opens.
    void chooseFile(const QString &entry, const QString &path) const {
        choosePreset(entry);
        auto *panel = dialog->findChild<QFileDialog *>();
        ASSERT_TRUE(panel);
        panel->selectFile(path);
        panel->findChild<QLineEdit *>("fileNameEdit")->setText(path);
        static_cast<QDialog *>(panel)->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    const std::shared_ptr<QMAUWrapper> unit;
    const QPointer<QMAUController> dialog;
    const QTemporaryDir folder;
};

} // namespace

TEST_F(UnitWindow, ChangesTheUnitWithThePlainView) {
    EXPECT_TRUE(qobject_cast<QDoubleSpinBox *>(dialog->focusWidget())) << "of the first parameter";
    auto *slider = dialog->findChild<QSlider *>();
    ASSERT_TRUE(slider);
    QWheelEvent turn({5, 5}, slider->mapToGlobal(QPointF(5, 5)), {}, {0, 120}, {}, {}, Qt::NoScrollPhase,
                     false);
    QCoreApplication::sendEvent(slider, &turn);        // scrolls the view
    EXPECT_EQ(slider->value(), slider->maximum() / 8); // 0.5 of 4
    slider->setFocus();
    slider->triggerAction(QSlider::SliderToMaximum);
    EXPECT_EQ(level(), 4);
    QTest::mouseDClick(slider, Qt::LeftButton);
    EXPECT_EQ(level(), 0.5);
    EXPECT_EQ(dialog->shownSettings()->value("level"), 0.5);
}

/// This unit ends after a set number of frames. The user's settings are kept when it ends, but dropped if it
/// ends again with them.
TEST(UnitSheet, KeepsWhatWasSetWhenTheUnitEndsButNotTwice) {
    const auto holder = *QMAudioUnitsHolder::holderForUri("urn:test:exit");
    const QVariantMap lasting = {
        {"params", QVariantMap{{"uri", holder.uri}, {"values", QVariantMap{{"after", 1e6}}}}}};
    const QString last = holder.prefsIdentifier() + "-Current";
    auto &defaults = platform::UserDefaults::standard();
    defaults.setValue(last, lasting);
    for (const double kept : {700.0, 0.0}) {
        const auto unit = std::make_shared<QMAUWrapper>(holder);
        unit->setSettings(lasting);
        const QPointer dialog = new QMAUController(unit);
        dialog->runNonmodal();
        ASSERT_TRUE(comesTrue([&] { return !dialog || dialog->isVisible(); }));
        if (kept > 0)
            dialog->shownSettings()->setValue("after", kept);
        EXPECT_TRUE(comesTrue([&] { return !dialog; }));
        EXPECT_TRUE(comesTrue([] { return dialogInFront() != nullptr; })) << "it says so";
        delete dialogInFront();
        const QVariantMap values = defaults.value(last).toMap()["params"].toMap()["values"].toMap();
        EXPECT_EQ(values["after"].toDouble(), kept);
    }
}

TEST_F(UnitWindow, TakesPresetsFromFilesOfItsOwnUnitOnly) {
    const QString own = folder.filePath("Loud 1.5.aupreset"), foreign = folder.filePath("Foreign.aupreset");
    dialog->shownSettings()->setValue("level", 3.0);
    chooseFile("Export Preset...", folder.filePath("Loud 1.5"));
    dialog->shownSettings()->setValue("level", 1.0);
    QVariantMap params = platform::readPropertyList(platform::readFile(own).value()).value().toMap();
    EXPECT_EQ(params["name"], "Loud 1.5");

    // Files of another unit, and those of other systems, which name no unit.
    for (const QVariant &otherUnit : {QVariant("urn:test:late"), QVariant()}) {
        params["uri"] = otherUnit;
        if (!otherUnit.isValid())
            params.remove("uri");
        ASSERT_TRUE(platform::writeFile(foreign, platform::writePropertyList(params).value()));
        chooseFile("Import Presets...", foreign);
        EXPECT_TRUE(comesTrue([] { return dialogInFront() != nullptr; })) << "it says so";
        delete dialogInFront();
        EXPECT_EQ(level(), 1);
    }

    chooseFile("Import Presets...", own);
    EXPECT_EQ(level(), 3);
    const QVariantList presets =
        platform::UserDefaults::standard().value(unit->holder().prefsIdentifier()).toList();
    ASSERT_EQ(presets.size(), 1);
    EXPECT_EQ(presets[0].toMap()["name"], "Loud 1.5");
}

/// The unit fills in the missing values, which doesn't count as a change by the user.
TEST_F(UnitWindow, KeepsTheNameOfAPresetThatLeavesSomethingOut) {
    const QVariantMap plain = {{"name", "Plain"},
                               {"value", QVariantMap{{"params", QVariantMap{{"uri", "urn:test:level"},
                                                                            {"values", QVariantMap()}}}}}};
    platform::UserDefaults::standard().setValue(unit->holder().prefsIdentifier(),
                                                QVariantList{QVariant(plain)});
    choosePreset("Plain");
    EXPECT_TRUE(comesTrue([&] { return level() > 0; }));
    EXPECT_EQ(presetButton()->text(), "Plain");
    dialog->shownSettings()->setValue("level", 1.0);
    EXPECT_EQ(presetButton()->text(), "Not a Preset");
}
