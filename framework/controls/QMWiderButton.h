#pragma once

#include <QPushButton>

/// A push button with more room around its title.
class QMWiderButton : public QPushButton {
public:
    using QPushButton::QPushButton;
    QSize sizeHint() const override { return QPushButton::sizeHint() + QSize(20, 0); }
};
