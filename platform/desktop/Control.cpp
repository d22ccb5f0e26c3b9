#include "platform/desktop/Control.h"

#include "platform/base/Dates.h"
#include "platform/base/PropertyList.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QCompleter>
#include <QDateTimeEdit>
#include <QDoubleSpinBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QTextEdit>

namespace platform {

namespace {

/// Compares the values of choices. Numbers are equal whatever type the settings use for them.
bool sameChoice(const QVariant &a, const QVariant &b) {
    return isNumber(a) && isNumber(b) ? a.toDouble() == b.toDouble() : samePropertyList(a, b);
}

/// Writes numbers in full: 200000, not 2e+05.
QString textOf(const QVariant &value) {
    const bool isFraction = value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float;
    const QString text = value.toString();
    return isFraction && text.contains('e')
               ? QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest)
               : text;
}

/// A check box, or another button that can stay pressed.
class Switch : public Control {
public:
    Switch(QAbstractButton *button, const Enter &enter) : Control(button, enter), _button(button) {
        connect(button, &QAbstractButton::clicked, this, this->enter);
    }
    void show(const QVariant &value) override { _button->setChecked(value.toBool()); }

private:
    QAbstractButton *_button;
};

/// A button that stands for one of several values.
class Choice : public Control {
public:
    Choice(QAbstractButton *button, const QVariant &value, const Enter &enter) :
        Control(button, enter), _button(button), _value(value) {
        connect(button, &QAbstractButton::clicked, this, [this] { this->enter(_value); });
    }

    void show(const QVariant &value) override {
        if (sameChoice(value, _value))
            _button->setChecked(true);
        else if (_button->isChecked())
            release();
    }

private:
    /// Buttons that exclude each other always keep one pressed. This releases it if no button stands for the
    /// value.
    void release() {
        QButtonGroup *group = _button->group();
        const bool exclusive = group ? group->exclusive() : _button->autoExclusive();
        const auto setExclusive = [&](bool on) {
            group ? group->setExclusive(on) : _button->setAutoExclusive(on);
        };
        setExclusive(false);
        _button->setChecked(false);
        setExclusive(exclusive);
    }

    QAbstractButton *_button;
    const QVariant _value;
};

/// The value of an entry is its data, or else its index.
class List : public Control {
public:
    List(QComboBox *list, const Enter &enter) : Control(list, enter), _list(list) {
        connect(list, &QComboBox::activated, this, [this](int index) { this->enter(valueAt(index)); });
        // Entries may be added later, or replaced.
        connect(list->model(), &QAbstractItemModel::rowsInserted, this, [this] { show(QVariant(_value)); });
    }

    void show(const QVariant &value) override {
        _value = value;
        int index = _list->count() - 1;
        while (index >= 0 && !sameChoice(valueAt(index), value))
            --index;
        _list->setCurrentIndex(index);
    }

private:
    QVariant valueAt(int index) const {
        const QVariant data = _list->itemData(index);
        return data.isValid() ? data : index;
    }

    QComboBox *_list;
    QVariant _value;
};

template <class SpinBox> class Number : public Control {
public:
    Number(SpinBox *number, const Enter &enter) : Control(number, enter), _number(number) {
        number->setKeyboardTracking(false);
        const auto *field = number->template findChild<QLineEdit *>(QString(), Qt::FindDirectChildrenOnly);
        connect(field, &QLineEdit::textEdited, this, [this] { _typed = true; });
        connect(number, &SpinBox::editingFinished, this, [this] { _typed = false; });
        connect(number, &SpinBox::valueChanged, this, &Number::changed);
    }

    void show(const QVariant &value) override {
        _showing = true;
        _number->setValue(value.value<Value>());
        _showing = false;
    }

    bool commit() override {
        if (!_number->hasAcceptableInput())
            return false;
        _number->interpretText();
        return true;
    }

private:
    using Value = decltype(std::declval<SpinBox>().value());

    /// Typed text arrives when the focus has already left. If the user neither typed nor has the focus here,
    /// code has changed the field, for example by a new range.
    void changed(Value value) {
        if (!_showing && (_typed || _number->hasFocus()))
            enter(value);
    }

    SpinBox *_number;
    bool _typed = false;
    bool _showing = false;
};

/// A date with a time, in the user's format. Each value that the user passes with the keys is entered.
class Date : public Control {
public:
    Date(QDateTimeEdit *date, const Enter &enter) :
        Control(date, enter), _date(date), _line(date->findChild<QLineEdit *>()) {
        date->setDisplayFormat(dateFormat() + ' ' + timeFormat());
        date->installEventFilter(this);
        _line->installEventFilter(this);
        connect(date, &QDateTimeEdit::dateTimeChanged, this, [this](const QDateTime &time) {
            if (!_showing)
                this->enter(time);
        });
    }

    /// Selects the number that was clicked. The field takes no more digits than it has, so typing would do
    /// nothing otherwise.
    bool eventFilter(QObject *object, QEvent *event) override {
        if (object == _line && event->type() == QEvent::MouseButtonRelease && !_line->hasSelectedText())
            _date->setSelectedSection(_date->currentSection());
        return event->type() == QEvent::KeyPress && chooseHalf(static_cast<QKeyEvent *>(event)->text());
    }

    void show(const QVariant &value) override {
        _showing = true;
        _date->setDateTime(value.toDateTime().toLocalTime());
        _showing = false;
    }

private:
    /// Chooses the half of the day by its first letter. The field itself takes only whole words: after "p",
    /// it would go back to AM.
    bool chooseHalf(const QString &letter) {
        const QLocale locale = _date->locale();
        const bool isMorning = locale.amText().startsWith(letter, Qt::CaseInsensitive);
        if (isMorning == locale.pmText().startsWith(letter, Qt::CaseInsensitive) ||
            _date->currentSection() != QDateTimeEdit::AmPmSection ||
            _line->selectedText() != _date->sectionText(QDateTimeEdit::AmPmSection))
            return false;
        _line->insert(isMorning ? locale.amText() : locale.pmText());
        return true;
    }

    QDateTimeEdit *_date;
    QLineEdit *_line;
    bool _showing = false;
};

class Slider : public Control {
public:
    Slider(QAbstractSlider *slider, const Enter &enter) :
        Control(slider, enter), _slider(slider), _divisor(slider->property("divisor").toInt()) {
        connect(slider, &QAbstractSlider::actionTriggered, this, [this] {
            const int position = _slider->sliderPosition();
            this->enter(_divisor ? double(position) / _divisor : QVariant(position));
        });
    }

    void show(const QVariant &value) override {
        _slider->setValue(qRound(value.toDouble() * (_divisor ? _divisor : 1)));
    }

private:
    QAbstractSlider *_slider;
    const int _divisor;
};

class Line : public Control {
public:
    Line(QLineEdit *line, const Enter &enter) : Control(line, enter), _line(line) {
        connect(line, &QLineEdit::editingFinished, this, &Line::commit);
    }

    void show(const QVariant &value) override {
        // Setting the same text again would move the cursor.
        if (const QString text = textOf(value); text != _line->text())
            _line->setText(text);
        if (!_line->hasFocus())
            _line->home(false); // of a text longer than the field one reads the beginning
        _line->setModified(false);
        // Prevents completion until the user types: otherwise, Return would replace a selected text by the
        // first entry of a list.
        if (QCompleter *completer = _line->completer())
            completer->setCompletionPrefix("\n");
    }

    bool commit() override {
        return !_line->isModified() || (_line->hasAcceptableInput() && enter(_line->text()));
    }

private:
    QLineEdit *_line;
};

class LineWithList : public Line {
public:
    LineWithList(QComboBox *list, const Enter &enter) : Line(list->lineEdit(), enter), _list(list) {}

    void show(const QVariant &value) override {
        Line::show(value);
        // Keys, the mouse wheel and the open list go on from this entry.
        const QSignalBlocker blocker(_list);
        if (const int shown = _list->findText(_list->currentText(), Qt::MatchExactly); shown >= 0)
            _list->setCurrentIndex(shown);
    }

private:
    QComboBox *_list;
};

template <class TextEdit> class Text : public Control {
public:
    Text(TextEdit *text, const Enter &enter) : Control(text, enter), _text(text) {
        text->installEventFilter(this);
    }

    void show(const QVariant &value) override {
        if (const QString text = value.toString(); text != _text->toPlainText())
            _text->setPlainText(text);
        _text->document()->setModified(false);
    }

    bool commit() override { return !_text->document()->isModified() || enter(_text->toPlainText()); }

    bool eventFilter(QObject *widget, QEvent *event) override {
        // A widget that is being destroyed also loses the focus, when its text no longer exists.
        if (event->type() == QEvent::FocusOut && qobject_cast<TextEdit *>(widget))
            commit();
        return false;
    }

private:
    TextEdit *_text;
};

class Label : public Control {
public:
    Label(QLabel *label, const Enter &enter) : Control(label, enter), _label(label) {
        label->setTextFormat(Qt::PlainText);
    }
    void show(const QVariant &value) override { _label->setText(textOf(value)); }

private:
    QLabel *_label;
};

class Own : public Control {
public:
    Own(QWidget *widget, ValueWidget *value, const Enter &enter) : Control(widget, enter), _value(value) {
        value->enter = enter;
    }
    void show(const QVariant &value) override { _value->showValue(value); }

private:
    ValueWidget *_value;
};

Control *ofButton(QAbstractButton *button, const Control::Enter &enter) {
    const QVariant value = button->property("settingsValue");
    if (value.isValid())
        return new Choice(button, value, enter);
    return new Switch(button, enter);
}

Control *ofList(QComboBox *list, const Control::Enter &enter) {
    if (!list->isEditable())
        return new List(list, enter);
    auto *line = new LineWithList(list, enter);
    QObject::connect(list, &QComboBox::textActivated, line, enter);
    return line;
}

} // namespace

Control::Control(QWidget *widget, const Enter &enter) : QObject(widget), enter(enter) {}

Control *Control::of(QWidget *widget, const Enter &enter) {
    if (auto *own = dynamic_cast<ValueWidget *>(widget))
        return new Own(widget, own, enter);
    if (auto *button = qobject_cast<QAbstractButton *>(widget))
        return ofButton(button, enter);
    if (auto *list = qobject_cast<QComboBox *>(widget))
        return ofList(list, enter);
    if (auto *number = qobject_cast<QSpinBox *>(widget))
        return new Number<QSpinBox>(number, enter);
    if (auto *number = qobject_cast<QDoubleSpinBox *>(widget))
        return new Number<QDoubleSpinBox>(number, enter);
    if (auto *date = qobject_cast<QDateTimeEdit *>(widget))
        return new Date(date, enter);
    if (auto *slider = qobject_cast<QAbstractSlider *>(widget))
        return new Slider(slider, enter);
    if (auto *line = qobject_cast<QLineEdit *>(widget))
        return new Line(line, enter);
    if (auto *text = qobject_cast<QPlainTextEdit *>(widget))
        return new Text<QPlainTextEdit>(text, enter);
    if (auto *text = qobject_cast<QTextEdit *>(widget))
        return new Text<QTextEdit>(text, enter);
    if (auto *label = qobject_cast<QLabel *>(widget))
        return new Label(label, enter);
    return nullptr;
}

} // namespace platform
