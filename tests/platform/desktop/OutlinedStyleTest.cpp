#include "platform/desktop/OutlinedStyle.h"

#include "platform/desktop/Contrast.h"

#include <QImage>
#include <QListWidget>
#include <QPainter>
#include <QStyleOptionFocusRect>
#include <gtest/gtest.h>

TEST(OutlinedStyle, MarksTheFocusSoThatOneSeesIt) {
    const platform::OutlinedStyle style;
    for (const auto &[ground, highlight] : {std::pair("#efefef", "#308cc6"), std::pair("#efefef", "#a0c8f0"),
                                            std::pair("#404246", "#3d7bd9")}) {
        QImage image(30, 30, QImage::Format_RGB32);
        image.fill(QColor(ground));
        QStyleOptionFocusRect option;
        option.rect = image.rect();
        option.state = QStyle::State_KeyboardFocusChange;
        option.palette = QPalette(QColor(ground));
        option.palette.setColor(QPalette::Highlight, QColor(highlight));
        QPainter painter(&image);
        style.drawPrimitive(QStyle::PE_FrameFocusRect, &option, &painter, nullptr);
        painter.end();
        EXPECT_GE(platform::contrast(image.pixel(15, 1), QColor(ground).rgb()), 3) << highlight;
        EXPECT_EQ(image.pixelColor(15, 15), QColor(ground)) << "the content stays as it is";
    }
}

TEST(OutlinedStyle, MarksASelectedRowThatHasTheFocusForThoseWhoUseKeys) {
    const platform::OutlinedStyle style;
    QListWidget list;
    for (const bool usesKeys : {false, true}) {
        list.setAttribute(Qt::WA_KeyboardFocusChange, usesKeys);
        QImage image(30, 30, QImage::Format_RGB32);
        const QRgb ground = list.palette().color(QPalette::Highlight).rgb();
        image.fill(ground);
        QStyleOptionFocusRect option;
        option.initFrom(&list);
        option.rect = image.rect();
        option.state |= QStyle::State_KeyboardFocusChange | QStyle::State_Selected;
        QPainter painter(&image);
        style.drawPrimitive(QStyle::PE_FrameFocusRect, &option, &painter, &list);
        painter.end();
        EXPECT_EQ(platform::contrast(image.pixel(15, 1), ground) >= 3, usesKeys);
    }
}
