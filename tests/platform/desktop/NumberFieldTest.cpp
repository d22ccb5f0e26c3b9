#include "platform/desktop/NumberField.h"
#include "tests/support/Hands.h"

#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

/// A dialog with a field from -100 to 24 dB on a desktop in the given language.
struct Dialog : QDialog {
    explicit Dialog(const char *language) {
        QLocale::setDefault(QLocale(language));
        auto *column = new QVBoxLayout(this);
        column->addWidget(field = new platform::DecimalNumberField);
        auto *ok = new QPushButton("OK");
        column->addWidget(ok);
        connect(ok, &QPushButton::clicked, this, &QDialog::accept);
        field->setRange(-100, 24);
        field->setSuffix(" dB");
        field->setValue(-6);
    }
    ~Dialog() override { QLocale::setDefault(QLocale::c()); }

    platform::DecimalNumberField *field;
};

TEST(NumberField, TakesEitherDecimalSignAndClosesTheDialogWithReturn) {
    for (const char *language : {"en_US", "de_DE", "ar_EG", "fa_IR", "he_IL"})
        for (const char *text : {"-3.5", "-3,5", "-۳٫۵", "-3.5 dB"}) {
            Dialog dialog(language);
            type(dialog.field, "");
            dialog.field->findChild<QLineEdit *>()->insert(text); // a test can't type on a Persian keyboard
            QTest::keyClick(dialog.field, Qt::Key_Return);
            EXPECT_EQ(dialog.field->value(), -3.5) << language << ' ' << text;
            EXPECT_EQ(dialog.result(), QDialog::Accepted) << language << ' ' << text;
        }
}

TEST(NumberField, ShowsTheNearestNumberBeforeTheDialogTakesIt) {
    Dialog dialog("en_US");
    type(dialog.field, "150", Qt::Key_Return);
    EXPECT_EQ(dialog.field->text(), "24.00 dB");
    EXPECT_TRUE(dialog.isVisible());
    QTest::keyClick(dialog.field, Qt::Key_Return);
    EXPECT_FALSE(dialog.isVisible());
}

TEST(NumberField, ShowsWhatItTakesOneSignForThatMayMeanTwoThings) {
    const struct {
        const char *language;
        const char *typed;
        double most;
        const char *shown;
    } cases[] = {
        {"de_DE", "1.500", 20'000, "1500,00 dB"},
        {"de_DE", "1.500", 1000, "1,50 dB"}, // 1500 would be more than the maximum
        {"en_US", "1,500", 20'000, "1500.00 dB"},
    };
    for (const auto &[language, typed, most, shown] : cases) {
        Dialog dialog(language);
        dialog.field->setMaximum(most);
        type(dialog.field, typed, Qt::Key_Return);
        EXPECT_EQ(dialog.field->text(), shown) << language << typed;
        EXPECT_TRUE(dialog.isVisible()) << "so that nobody takes a thousand for one";
        QTest::keyClick(dialog.field, Qt::Key_Return);
        EXPECT_FALSE(dialog.isVisible());
    }
}

TEST(NumberField, RoundsWhereOnlyWholeNumbersMakeSense) {
    platform::WholeNumberField field;
    type(&field, "12.4", Qt::Key_Return);
    EXPECT_EQ(field.value(), 12);
}

} // namespace
