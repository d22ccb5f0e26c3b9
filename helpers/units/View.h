#pragma once

#include "helpers/units/Unit.h"

#include <QSize>
#include <lv2/ui/ui.h>

/// The user interface of a unit, inside a window of the editor. It needs an X11 display.
class View {
public:
    static bool isThereFor(const Description &description);

    /// Throws a std::runtime_error if it can't be shown.
    View(Unit &unit, unsigned long window);
    ~View();
    View(const View &) = delete;

    /// Call this some 30 times a second. Returns false if the view has closed itself.
    bool idle();
    /// Returns the size in pixels of the screen, which is empty until it is known.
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
    std::vector<double> _shown; ///< the values that the view has received
    QSize _size, _windowSize;
};
