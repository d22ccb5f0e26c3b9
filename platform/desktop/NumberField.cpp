#include "platform/desktop/NumberField.h"

#include "platform/base/Numbers.h"

#include <QKeyEvent>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

namespace platform {

template <class SpinBox> NumberField<SpinBox>::NumberField(QWidget *parent) : SpinBox(parent) {
    this->setLocale(numberLocale());
}

/// Who pastes or types the unit as well has it twice.
template <class SpinBox> QString NumberField<SpinBox>::withoutUnit(QString text) const {
    const QString unit = this->suffix().trimmed();
    text = text.trimmed();
    while (!unit.isEmpty() && text.endsWith(unit))
        text = text.chopped(unit.size()).trimmed();
    return text.mid(text.startsWith(this->prefix()) ? this->prefix().size() : 0);
}

template <class SpinBox> std::optional<double> NumberField<SpinBox>::typed(const QString &text) const {
    return typedNumber(withoutUnit(text),
                       std::max<double>(this->maximum(), -double(this->minimum())) >= 1000);
}

template <class SpinBox> auto NumberField<SpinBox>::nearest(double value) const -> Value {
    const double possible = std::clamp<double>(value, this->minimum(), this->maximum());
    return std::is_integral_v<Value> ? Value(std::lround(possible)) : Value(possible);
}

template <class SpinBox> auto NumberField<SpinBox>::valueFromText(const QString &text) const -> Value {
    return nearest(typed(text).value_or(double(this->value())));
}

template <class SpinBox> QValidator::State NumberField<SpinBox>::validate(QString &text, int &) const {
    static const QRegularExpression beginning("\\A[+-]?[\\d.,\\s'’]*\\z",
                                              QRegularExpression::UseUnicodePropertiesOption);
    const QString number = withPlainDigits(withoutUnit(text));
    if (!beginning.match(number).hasMatch() || (number.startsWith('-') && this->minimum() >= 0))
        return QValidator::Invalid;
    const std::optional<double> value = typed(text);
    const bool isPossible = value && *value >= this->minimum() && *value <= this->maximum();
    return isPossible ? QValidator::Acceptable : QValidator::Intermediate;
}

template <class SpinBox> void NumberField<SpinBox>::fixup(QString &text) const {
    if (const std::optional<double> value = typed(text))
        text = this->textFromValue(nearest(*value));
}

template <class SpinBox> void NumberField<SpinBox>::keyPressEvent(QKeyEvent *event) {
    const bool wasPossible = this->hasAcceptableInput();
    SpinBox::keyPressEvent(event);
    if (!wasPossible && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        event->accept(); // or else the dialog would take a number that nobody has seen
}

template class NumberField<QSpinBox>;
template class NumberField<QDoubleSpinBox>;

} // namespace platform
