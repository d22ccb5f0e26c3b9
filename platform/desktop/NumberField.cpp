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

/// Removes the unit, which appears twice if the user also types or pastes it.
template <class SpinBox> QString NumberField<SpinBox>::withoutUnit(QString text) const {
    const QString unit = this->suffix().trimmed();
    text = text.trimmed();
    while (!unit.isEmpty() && text.endsWith(unit))
        text = text.chopped(unit.size()).trimmed();
    return text.mid(text.startsWith(this->prefix()) ? this->prefix().size() : 0);
}

template <class SpinBox> bool NumberField<SpinBox>::isPossible(double value) const {
    return value >= this->minimum() && value <= this->maximum();
}

/// The sign between thousands may also be a decimal sign: the range determines which meaning is possible.
template <class SpinBox> std::optional<double> NumberField<SpinBox>::typed(const QString &text) const {
    const QString number = withoutUnit(text);
    const std::optional<double> thousands = typedNumber(number, true);
    return thousands && isPossible(*thousands) ? thousands : typedNumber(number, false);
}

/// Returns false if the text could mean another number that the field also accepts.
template <class SpinBox> bool NumberField<SpinBox>::isSure(const QString &text) const {
    if constexpr (std::is_integral_v<Value>)
        return true;
    else
        return this->decimals() == 0 ||
               typedNumber(withoutUnit(text), true) == typedNumber(withoutUnit(text), false);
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
    return value && isPossible(*value) && isSure(text) ? QValidator::Acceptable : QValidator::Intermediate;
}

template <class SpinBox> void NumberField<SpinBox>::fixup(QString &text) const {
    if (const std::optional<double> value = typed(text))
        text = this->textFromValue(nearest(*value));
}

template <class SpinBox> void NumberField<SpinBox>::keyPressEvent(QKeyEvent *event) {
    const bool wasPossible = this->hasAcceptableInput();
    SpinBox::keyPressEvent(event);
    if (!wasPossible && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        event->accept(); // otherwise the dialog would accept a number that the user hasn't seen
}

template class NumberField<QSpinBox>;
template class NumberField<QDoubleSpinBox>;

} // namespace platform
