#include "platform/desktop/Binder.h"

#include "platform/base/PropertyList.h"
#include "tests/support/Hands.h"

#include "ui_PasteOver.h"

#include <QDateTimeEdit>
#include <QSignalSpy>
#include <gmock/gmock.h>

using namespace platform;

namespace {

const QVariantMap preset = {{"name", "Voice"},    {"rate", 44100}, {"curve", 2},  {"duck", true},
                            {"amount", 7.654321}, {"unit", 2},     {"tracks", 4}, {"comment", "two\nlines"}};

struct BinderTest : testing::Test {
    BinderTest() {
        addConverter("hertz", {[](const QVariant &rate) { return QString::number(rate.toInt()) + " Hz"; },
                               [](const QVariant &text) {
                                   bool valid = false;
                                   const int rate = text.toString().remove("Hz").trimmed().toInt(&valid);
                                   return valid ? QVariant(rate) : QVariant();
                               }});
        ui.setupUi(&form);
        settings.setValues(preset);
        binder = new Binder(&form, &settings);
        activate(form);
    }

    DictionarySettings settings;
    QWidget form;
    Ui::PasteOver ui;
    Binder *binder;
};

TEST_F(BinderTest, ShowsEachControlItsValueAndChangesNone) {
    EXPECT_EQ(ui.name->text(), "Voice");
    EXPECT_EQ(ui.summary->text(), "Voice");
    EXPECT_EQ(ui.rate->text(), "44100 Hz");
    EXPECT_EQ(ui.curve->currentText(), "Quadratic");
    EXPECT_TRUE(ui.duck->isChecked());
    EXPECT_EQ(ui.amount->text(), "7.65 dB");
    EXPECT_EQ(ui.amountSlider->value(), 8);
    EXPECT_TRUE(ui.beats->isChecked());
    EXPECT_EQ(ui.tracks->value(), 4);
    EXPECT_EQ(ui.comment->toPlainText(), "two\nlines");

    for (int field = 0; field < 12; ++field)
        QTest::keyClick(form.focusWidget(), Qt::Key_Tab);
    EXPECT_TRUE(binder->commit());
    EXPECT_EQ(settings.values(), preset);

    ui.amount->setFocus();
    settings.setValue("amount", 1.23456);
    EXPECT_EQ(ui.amount->text(), "1.23 dB");
    EXPECT_EQ(settings.value("amount"), 1.23456);

    settings.setValue("rate", 44099.6);
    type(ui.rate, ui.rate->text());
    EXPECT_TRUE(binder->commit());
    EXPECT_EQ(settings.value("rate"), 44099.6);
}

TEST_F(BinderTest, TakesWhatTheUserDoesInTheTypesThatTheSettingsHave) {
    type(ui.name, "Music");
    type(ui.rate, "48000Hz");
    type(ui.comment, "one");
    type(ui.tracks, "7");
    ui.curve->setFocus();
    QTest::keyClick(ui.curve, Qt::Key_Up);
    QTest::mouseClick(ui.seconds, Qt::LeftButton, {}, QPoint(8, 8));
    ui.amount->setFocus();
    QTest::keyClick(ui.amount, Qt::Key_Up);
    EXPECT_DOUBLE_EQ(settings.value("amount").toDouble(), 8.65);
    QTest::keyClick(ui.amountSlider, Qt::Key_Home);
    QTest::mouseClick(ui.duck, Qt::LeftButton, {}, QPoint(8, 8));

    const QVariantMap expected = {{"name", "Music"}, {"rate", 48000}, {"curve", 1},  {"duck", false},
                                  {"amount", -60.0}, {"unit", 1},     {"tracks", 7}, {"comment", "one"}};
    EXPECT_TRUE(samePropertyList(settings.values(), expected))
        << QDebug::toString(settings.values()).toStdString();
    EXPECT_EQ(ui.summary->text(), "Music");
    EXPECT_EQ(ui.rate->text(), "48000 Hz");
}

TEST_F(BinderTest, WaitsUntilAFieldIsLeftOrCommitted) {
    const QSignalSpy changes(&settings, &Settings::changed);
    for (QWidget *field : QList<QWidget *>{ui.name, ui.rate, ui.amount, ui.tracks, ui.comment}) {
        SCOPED_TRACE(field->objectName().toStdString());
        const qsizetype before = changes.size();
        type(field, "12");
        EXPECT_EQ(changes.size(), before);
        EXPECT_TRUE(binder->commit());
        EXPECT_EQ(changes.size(), before + 1);
    }
}

TEST_F(BinderTest, RefusesWhatMakesNoSenseAndGoesThere) {
    type(ui.rate, "fast");
    ui.name->setFocus();
    EXPECT_FALSE(binder->commit());
    EXPECT_TRUE(ui.rate->hasFocus());
    EXPECT_EQ(ui.rate->selectedText(), "fast");
    ui.rate->setEnabled(false);
    EXPECT_TRUE(binder->commit()) << "nobody could mend it";
    ui.rate->setEnabled(true);
    EXPECT_EQ(settings.values(), preset);

    type(ui.rate, "8000");
    EXPECT_TRUE(binder->commit());
    type(ui.tracks, "");
    QTest::keyClick(ui.tracks, Qt::Key_Backspace);
    EXPECT_FALSE(binder->commit());
    EXPECT_TRUE(ui.tracks->hasFocus());
}

TEST_F(BinderTest, IgnoresWhatCodeDoesToControls) {
    ui.amount->setMaximum(5);
    ui.tracks->setRange(10, 20);
    ui.amountSlider->setMaximum(3);
    ui.curve->clear();
    ui.name->setText("Untitled");
    EXPECT_TRUE(binder->commit());
    EXPECT_EQ(settings.values(), preset);
}

TEST_F(BinderTest, FindsTheEntryOfAListThatIsFilledLater) {
    ui.curve->clear();
    ui.curve->addItem("Smooth", 3);
    ui.curve->addItem("Quadratic", 2);
    EXPECT_EQ(ui.curve->currentText(), "Quadratic");
    ui.curve->setFocus();
    QTest::keyClick(ui.curve, Qt::Key_Up);
    EXPECT_EQ(settings.value("curve"), 3);
    settings.setValue("curve", 17);
    EXPECT_EQ(ui.curve->currentIndex(), -1);
}

TEST_F(BinderTest, TakesAPresetAsAWhole) {
    const QSignalSpy changes(&settings, &Settings::changed);
    // Some dialogs react to changes like this. The values of a preset must win.
    QObject::connect(&settings, &Settings::changed, [&](const QString &key) {
        if (key == "unit")
            settings.setValue("amount", 0.0);
    });
    const QVariantMap other = {{"name", "Announcement"}, {"duck", false}, {"amount", -20.0}, {"unit", 5}};
    settings.setValues(other);
    EXPECT_EQ(changes.size(), 1);
    EXPECT_EQ(settings.values(), other);
    EXPECT_EQ(ui.amount->value(), -20);
    EXPECT_FALSE(ui.amount->isEnabled());
    EXPECT_FALSE(ui.beats->isChecked() || ui.seconds->isChecked()) << "there is no button for 5";
}

TEST(Binder, KnowsDatesThatOneValueEnables) {
    QWidget form;
    auto *date = new QDateTimeEdit(&form);
    date->setProperty("settingsKey", "date");
    date->setProperty("enabledKey", "type=1");
    const QDateTime noon(QDate(2026, 6, 24), QTime(12, 0, 30));
    DictionarySettings settings;
    settings.setValues({{"type", 1}, {"date", noon.toUTC()}});
    const Binder binder(&form, &settings);
    EXPECT_EQ(date->text(), "24 Jun 2026 12:00");
    EXPECT_EQ(settings.value("date").toDateTime(), noon) << "what isn't shown stays";
    EXPECT_TRUE(date->isEnabled());

    date->setSelectedSection(QDateTimeEdit::HourSection);
    QTest::keyClick(date, Qt::Key_Up);
    EXPECT_EQ(settings.value("date").toDateTime(), noon.addSecs(3600));

    auto *line = date->findChild<QLineEdit *>();
    activate(form);
    QTest::mouseClick(line, Qt::LeftButton, {}, {line->fontMetrics().horizontalAdvance(date->text()), 5});
    QTest::keyClicks(line, "36");
    EXPECT_EQ(settings.value("date").toDateTime().time().minute(), 36);
    settings.setValue("type", 2);
    EXPECT_FALSE(date->isEnabled());
}

TEST(Binder, TakesOneLetterForTheHalfOfTheDay) {
    QLocale::setDefault(QLocale("en_US"));
    for (const char *typed : {"p", "pm"}) {
        QWidget form;
        auto *date = new QDateTimeEdit(&form);
        date->setProperty("settingsKey", "date");
        const QDateTime morning(QDate(2026, 6, 24), QTime(8, 0));
        DictionarySettings settings;
        settings.setValues({{"date", morning}});
        const Binder binder(&form, &settings);
        date->setSelectedSection(QDateTimeEdit::AmPmSection);
        QTest::keyClicks(date, typed);
        QTest::keyClick(date, Qt::Key_Return);
        EXPECT_EQ(settings.value("date").toDateTime(), morning.addSecs(12 * 3600)) << typed;
    }
    QLocale::setDefault(QLocale::c());
}

TEST(Binder, KnowsTextListsAndKeysThatDisable) {
    QWidget form;
    auto *list = new QComboBox(&form);
    list->setEditable(true);
    list->addItems({"Rock", "Jazz"});
    list->setProperty("settingsKey", "genre");
    list->setProperty("enabledKey", "!locked");
    DictionarySettings settings;
    settings.setValue("genre", "Folk");
    Binder binder(&form, &settings);
    EXPECT_EQ(list->currentText(), "Folk");
    EXPECT_TRUE(list->isEnabled());

    QTest::keyClick(list, Qt::Key_End);
    QTest::keyClicks(list, "lore");
    EXPECT_TRUE(binder.commit());
    EXPECT_EQ(settings.value("genre"), "Folklore");
    QTest::keyClick(list, Qt::Key_Down);
    EXPECT_EQ(settings.value("genre"), list->currentText());
    settings.setValue("locked", true);
    EXPECT_FALSE(list->isEnabled());
}

TEST(Binder, KeepsWhatAListDoesNotHaveWhenReturnIsPressed) {
    QWidget form;
    auto *rate = new QComboBox(&form);
    rate->setEditable(true);
    rate->setInsertPolicy(QComboBox::NoInsert);
    rate->addItems({"6000", "8000", "44100"});
    rate->setProperty("settingsKey", "rate");
    DictionarySettings settings;
    Binder binder(&form, &settings);
    for (const int shown : {200000, 44100}) {
        settings.setValue("rate", shown);
        rate->lineEdit()->selectAll();
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        QCoreApplication::sendEvent(rate->lineEdit(), &enter);
        EXPECT_EQ(settings.value("rate").toInt(), shown);
        EXPECT_EQ(rate->currentText().toInt(), shown);
        EXPECT_FALSE(enter.isAccepted()) << "it is for the dialog";
    }
    QTest::keyClick(rate, Qt::Key_Up);
    EXPECT_EQ(settings.value("rate").toInt(), 8000) << "the entry above the one that is shown";

    // A typed entry is completed, and used when the user leaves the field.
    QLineEdit other(&form);
    activate(form);
    rate->setFocus();
    rate->lineEdit()->selectAll();
    QTest::keyClicks(rate->lineEdit(), "44100");
    other.setFocus();
    EXPECT_EQ(settings.value("rate").toInt(), 44100);
}

TEST(Binder, LetsTheWholeStepsOfASliderStandForFractions) {
    QWidget form;
    auto *volume = new QSlider(&form);
    volume->setRange(0, 100);
    volume->setProperty("settingsKey", "volume");
    volume->setProperty("divisor", 100);
    DictionarySettings settings;
    settings.setValue("volume", 0.345678);
    Binder binder(&form, &settings);
    EXPECT_EQ(volume->value(), 35);
    EXPECT_EQ(settings.value("volume"), 0.345678);
    QTest::keyClick(volume, Qt::Key_Up);
    EXPECT_EQ(settings.value("volume"), 0.36);
}

TEST(Binder, ShowsTheBeginningOfALongText) {
    DictionarySettings settings;
    settings.setValue("text", "Interview with the mayor about the new bridge");
    QWidget form;
    auto *field = new QLineEdit(&form);
    field->setProperty("settingsKey", "text");
    const Binder binder(&form, &settings);
    EXPECT_EQ(field->cursorPosition(), 0);
}

TEST(Binder, EndsWithItsFormWhileSomebodyTypes) {
    DictionarySettings settings;
    for (QWidget *field : QList<QWidget *>{new QLineEdit, new QPlainTextEdit, new QSpinBox}) {
        auto form = std::make_unique<QWidget>();
        field->setParent(form.get());
        field->setProperty("settingsKey", "text");
        new Binder(form.get(), &settings);
        form->show();
        field->setFocus();
        QTest::keyClicks(field, "1");
        form.reset();
    }
}

} // namespace
