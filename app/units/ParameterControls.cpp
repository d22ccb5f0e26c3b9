#include "app/units/ParameterControls.h"

#include "framework/controls/QMDisplaySlider.h"
#include "platform/audio/units/UnitParameter.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/desktop/Control.h"
#include "platform/desktop/NumberField.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QEvent>
#include <QFileDialog>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QPainter>
#include <QPushButton>
#include <cmath>

using platform::UnitParameter;

static constexpr int FinestSteps = 1000;

namespace {

/// Returns the name that the unit has for a value, or an empty text.
QString nameOf(const UnitParameter &parameter, double value) {
    for (const UnitParameter::Choice &choice : parameter.choices)
        if (std::abs(choice.value - value) <= 1e-6 * std::abs(value))
            return choice.name;
    return {};
}

/// Returns enough decimals to distinguish a thousandth of the range or, on a logarithmic scale, a tenth of
/// the lowest value.
int decimalsOf(const UnitParameter &parameter) {
    const bool isFine = parameter.isLogarithmic && parameter.lowest > 0;
    const double step = isFine ? parameter.lowest / 10 : (parameter.highest - parameter.lowest) / FinestSteps;
    return parameter.isWhole ? 0 : std::clamp(int(std::ceil(-std::log10(step))), 0, 6);
}

/// A field for a number, which shows the value's name if it has one.
class ParameterField : public platform::DecimalNumberField {
public:
    explicit ParameterField(const UnitParameter &parameter) : _parameter(parameter) {
        setDecimals(decimalsOf(parameter));
        setRange(parameter.lowest, parameter.highest);
        if (parameter.isWhole)
            setSingleStep(1);
        else
            setStepType(AdaptiveDecimalStepType);
        if (!parameter.unit.isEmpty())
            setSuffix(' ' + parameter.unit);
        setKeyboardTracking(false);
        setFixedWidth(fontMetrics().averageCharWidth() * 18);
    }

    QString textFromValue(double value) const override {
        const QString name = nameOf(_parameter, value);
        return name.isEmpty() ? NumberField::textFromValue(value) : name;
    }
    double valueFromText(const QString &text) const override {
        const UnitParameter::Choice *named = choiceOf(text);
        return named ? named->value : NumberField::valueFromText(text);
    }
    QValidator::State validate(QString &text, int &position) const override {
        if (choiceOf(text))
            return QValidator::Acceptable;
        const auto state = NumberField::validate(text, position);
        return _parameter.choices.empty() ? state : std::max(state, QValidator::Intermediate);
    }

private:
    const UnitParameter::Choice *choiceOf(QString text) const {
        text.remove(suffix());
        for (const UnitParameter::Choice &choice : _parameter.choices)
            if (choice.name.compare(text, Qt::CaseInsensitive) == 0)
                return &choice;
        return nullptr;
    }

    const UnitParameter _parameter;
};

/// A slider for choosing by ear, with a field for typing an exact number. A double click on the slider
/// restores the unit's default.
class NumberControl : public QWidget, public platform::ValueWidget {
public:
    explicit NumberControl(const UnitParameter &parameter) :
        _parameter(parameter),
        _isLogarithmic(parameter.isLogarithmic && parameter.lowest > 0),
        _slider(new QMDisplaySlider),
        _number(new ParameterField(parameter)) {
        _slider->setRange(0, parameter.steps > 0 ? std::min(parameter.steps, FinestSteps) : FinestSteps);
        _slider->setPageStep(std::max(1, _slider->maximum() / 10));
        _slider->setMinimumWidth(160);
        _slider->setAccessibleName(parameter.name);
        _number->setAccessibleName(parameter.name);
        _slider->setDisplay([this](double) { return _number->text(); });
        _slider->installEventFilter(this);
        auto *row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->addWidget(_slider, 1);
        row->addWidget(_number);
        setFocusProxy(_number);
        connect(_slider, &QSlider::actionTriggered, this,
                [this] { change(valueAt(double(_slider->sliderPosition()) / _slider->maximum())); });
        connect(_number, &QDoubleSpinBox::valueChanged, this, [this](double value) {
            if (!_isShowing)
                change(value);
        });
    }

    void showValue(const QVariant &value) override {
        _isShowing = true;
        _number->setValue(value.toDouble());
        _slider->setValue(int(std::lround(shareOf(value.toDouble()) * _slider->maximum())));
        _isShowing = false;
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() != QEvent::MouseButtonDblClick)
            return false;
        change(_parameter.standard);
        return true;
    }

private:
    void change(double value) {
        if (enter)
            enter(_parameter.isWhole ? std::round(value) : value);
    }
    double valueAt(double share) const {
        const double low = _parameter.lowest, high = _parameter.highest;
        return _isLogarithmic ? low * std::pow(high / low, share) : low + share * (high - low);
    }
    double shareOf(double value) const {
        const double low = _parameter.lowest, high = _parameter.highest;
        if (high <= low)
            return 0;
        const double share =
            _isLogarithmic ? std::log(value / low) / std::log(high / low) : (value - low) / (high - low);
        return std::clamp(std::isfinite(share) ? share : 0, 0.0, 1.0);
    }

    const UnitParameter _parameter;
    const bool _isLogarithmic;
    QMDisplaySlider *const _slider;
    ParameterField *const _number;
    bool _isShowing = false;
};

/// Shows a value that only the unit changes.
class Meter : public QWidget, public platform::ValueWidget {
public:
    explicit Meter(const UnitParameter &parameter) : _parameter(parameter) {
        setMinimumSize(160, fontMetrics().height() + 4);
    }
    void showValue(const QVariant &value) override {
        _value = value.toDouble();
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override {
        QPainter painter(this);
        const int textWidth = fontMetrics().averageCharWidth() * 18;
        const QRectF groove =
            QRectF(rect()).adjusted(0, height() / 2.0 - 3, -textWidth - 6, 3 - height() / 2.0);
        const double range = _parameter.highest - _parameter.lowest;
        const double share = range > 0 ? std::clamp((_value - _parameter.lowest) / range, 0.0, 1.0) : 0;
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().color(QPalette::Mid));
        painter.drawRoundedRect(groove, 3, 3);
        painter.setBrush(palette().color(QPalette::Highlight));
        painter.drawRoundedRect(QRectF(groove.topLeft(), QSizeF(groove.width() * share, groove.height())), 3,
                                3);
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(rect().adjusted(width() - textWidth, 0, 0, 0), Qt::AlignVCenter, text());
    }

private:
    QString text() const {
        const QString name = nameOf(_parameter, _value);
        if (!name.isEmpty())
            return name;
        const QString number =
            platform::numberLocale().toString(_value, 'f', std::min(2, decimalsOf(_parameter)));
        return _parameter.unit.isEmpty() ? number : number + ' ' + _parameter.unit;
    }

    const UnitParameter _parameter;
    double _value = 0;
};

class FileControl : public QPushButton, public platform::ValueWidget {
    Q_DECLARE_TR_FUNCTIONS(FileControl)
public:
    FileControl() {
        setAutoDefault(false);
        connect(this, &QPushButton::clicked, this, [this] {
            const QString path = QFileDialog::getOpenFileName(
                window(), {}, _path.isEmpty() ? QString() : QFileInfo(_path).path());
            if (!path.isEmpty() && enter)
                enter(path);
        });
    }
    void showValue(const QVariant &value) override {
        _path = value.toString();
        setText(_path.isEmpty() ? tr("Choose File...") : platform::asTitle(QFileInfo(_path).fileName()));
        setToolTip(platform::asToolTip(_path));
    }

private:
    QString _path;
};

class TriggerControl : public QPushButton, public platform::ValueWidget {
public:
    explicit TriggerControl(const QString &title) : QPushButton(platform::asTitle(title)) {
        setAutoDefault(false);
        connect(this, &QPushButton::clicked, this, [this] {
            if (enter)
                enter(1.0);
        });
    }
    void showValue(const QVariant &) override {}
};

QWidget *listFor(const UnitParameter &parameter) {
    auto *list = new QComboBox;
    for (const UnitParameter::Choice &choice : parameter.choices)
        list->addItem(choice.name, choice.value);
    return list;
}

QWidget *newControl(const UnitParameter &parameter) {
    switch (parameter.kind) {
    case UnitParameter::Kind::Switch:
        return new QCheckBox;
    case UnitParameter::Kind::Trigger:
        return new TriggerControl(parameter.name);
    case UnitParameter::Kind::Choice:
        return listFor(parameter);
    case UnitParameter::Kind::Output:
        return new Meter(parameter);
    case UnitParameter::Kind::File:
        return new FileControl;
    case UnitParameter::Kind::Number:
        break;
    }
    return new NumberControl(parameter);
}

} // namespace

QWidget *controlFor(const UnitParameter &parameter) {
    QWidget *control = newControl(parameter);
    control->setProperty("settingsKey", parameter.symbol);
    control->setToolTip(platform::asToolTip(parameter.help));
    control->setAccessibleName(parameter.name);
    return control;
}
