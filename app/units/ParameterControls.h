#pragma once

class QWidget;

namespace platform {
struct UnitParameter;
}

/// What shows and changes a parameter in a plain view, ready for a Binder: a slider with a number, a list, a
/// check box, a button, a meter.
QWidget *controlFor(const platform::UnitParameter &parameter);
