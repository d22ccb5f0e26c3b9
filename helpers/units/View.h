#pragma once

#include "helpers/units/Unit.h"

#include <QSize>
#include <lv2/ui/ui.h>

/// The view that a unit brings, in a window of the editor. It needs an X11 display.
class View {
public:
    static bool isThereFor(const Description &description);

    /// Throws a std::runtime_error when it can't be shown.
    View(Unit &unit, unsigned long window);
    ~View();
    View(const View &) = delete;

    /// Some 30 times a second. No: the view has closed itself.
    bool idle();
    /// In pixels of the screen; empty until it is known.
    QSize size() const { return _size; }

private:
    class Features;

    void load(const Description &description, const LilvUI *ui);
    void write(uint32_t port, uint32_t bytes, uint32_t protocol, const void *buffer);
    void showValues();
    void findSize();

    Unit &_unit;
    const std::unique_ptr<Features> _features;
    const LV2UI_Descriptor *_descriptor = nullptr;
    LV2UI_Handle _handle = nullptr;
    LV2UI_Widget _widget = nullptr;
    const LV2UI_Idle_Interface *_idle = nullptr;
    std::vector<double> _shown; ///< the values that it knows
    QSize _size, _windowSize;
};
