#pragma once

class QWidget;

namespace platform {
struct UnitParameter;
}

/// Returns a control for a parameter in a plain view, to be used by a Binder: a slider with a number, a list,
/// a check box, a button or a meter.
QWidget *controlFor(const platform::UnitParameter &parameter);
