#pragma once

#include <QDoubleSpinBox>
#include <QSpinBox>
#include <optional>

namespace platform {

/// A field for a number as people type it: with either decimal sign, and in the digits of any script. What
/// lies beyond its range can be typed, too. Return then shows the nearest number that is possible, and the
/// dialog stays; so does leaving the field. The same holds for "1.500" in German, which may mean two numbers.
///
/// Forms have it wherever they name a QSpinBox or a QDoubleSpinBox.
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
