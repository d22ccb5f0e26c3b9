#include "platform/desktop/ForeignWindows.h"

#include "tests/support/OnScreen.h"

#include <QKeyEvent>

TEST(LatinKey, IsTheLetterOfAnotherLayout) {
    if (ranOnScreen("LatinKey.*"))
        return;
    outputOf("setxkbmap", {"ru,us"});
    constexpr quint32 KeyForM = 58;
    const QKeyEvent event(QEvent::KeyPress, u'Ь', Qt::NoModifier, KeyForM, 0, 0);
    EXPECT_EQ(platform::latinKey(event), Qt::Key_M);
}
