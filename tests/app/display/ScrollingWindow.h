#pragma once

#include "app/display/QMViewController.h"
#include "framework/model/QMMarker.h"

#include <vector>

/// A window for the views around the waveforms. It notes what they ask for.
struct ScrollingWindow : QMViewController {
    double leftPos() const override { return left; }
    double rightPos() const override { return right; }
    void scrollTo(double position) override { scrollTo(position, position + right - left); }
    void scrollTo(double newLeft, double newRight) override {
        left = newLeft;
        right = newRight;
    }
    void scrollBy(double points) override { scrolled += points; }
    void showPosition(int64_t, double) override {}
    void moveToSelection() override { ++movedToSelection; }
    void editMarker(const QMMarker &marker) override { edited.push_back(marker); }

    double left = 0, right = 1000;
    double scrolled = 0; ///< points towards the start that a view asked for
    int movedToSelection = 0;
    std::vector<QMMarker> edited;
};
