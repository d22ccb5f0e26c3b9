#include "app/markers/QMEditMarkerController.h"

#include "tests/support/Hands.h"

#include <QComboBox>
#include <QLineEdit>
#include <gmock/gmock.h>

TEST(QMEditMarkerController, TellsWhatComesInTheMarkersPlace) {
    const QMMarker marker{"Take 3", 44'100, 2}, edited{"Take 4", 44'100, 5};
    using Answers = std::vector<std::optional<QMMarker>>;
    struct Case {
        const char *button;
        bool isNew;
        Answers expected;
    };
    for (const auto &[button, isNew, expected] : std::vector<Case>{{"OK", false, {edited}},
                                                                   {"OK", true, {edited}},
                                                                   {"Cancel", false, {}},
                                                                   {"Cancel", true, {std::nullopt}},
                                                                   {"Delete", false, {std::nullopt}}}) {
        Answers answers;
        QWidget window;
        activate(window);
        QMEditMarkerController::editMarker(
            marker, &window,
            [&](const QMMarker &old, const std::optional<QMMarker> &by) {
                EXPECT_EQ(old, marker);
                answers.push_back(by);
            },
            isNew);
        type(dialogInFront()->findChild<QLineEdit *>(), "Take 4");
        QTest::keyClick(dialogInFront()->findChild<QComboBox *>(), Qt::Key_End);
        click(dialogInFront(), button);
        EXPECT_TRUE(answers == expected) << button << isNew;
    }
}
