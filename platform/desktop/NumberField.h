#pragma once

#include <QDoubleSpinBox>
#include <QSpinBox>
#include <optional>

namespace platform {

/// A field for numbers that accepts either decimal sign, and the digits of any script. A number out of range
/// can be typed. Return, or leaving the field, then replaces it by the nearest possible one, and the dialog
/// stays open. The same happens with "1.500" in German, which may mean two numbers.
///
/// Forms use this class wherever they name a QSpinBox or a QDoubleSpinBox.
template <class SpinBox> class NumberField : public SpinBox {
public:
    using Value = decltype(std::declval<SpinBox>().value());

    explicit NumberField(QWidget *parent = nullptr);

    Value valueFromText(const QString &text) const override;
    QValidator::State validate(QString &text, int &position) const override;
    void fixup(QString &text) const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QString withoutUnit(QString text) const;
    std::optional<double> typed(const QString &text) const;
    bool isPossible(double value) const;
    bool isSure(const QString &text) const;
    Value nearest(double value) const;
};

extern template class NumberField<QSpinBox>;
extern template class NumberField<QDoubleSpinBox>;

using WholeNumberField = NumberField<QSpinBox>;
using DecimalNumberField = NumberField<QDoubleSpinBox>;

} // namespace platform
