#include "platform/desktop/Binder.h"

#include "platform/base/Log.h"
#include "platform/base/PropertyList.h"
#include "platform/desktop/Control.h"
#include "platform/desktop/Refusal.h"

#include <QComboBox>
#include <QHash>

namespace platform {

namespace {

QHash<QString, Converter> &converters() {
    static QHash<QString, Converter> converters;
    return converters;
}

/// Returns the text field of a control, or null if one can't type into it.
QLineEdit *fieldOf(QWidget *widget) {
    const auto *list = qobject_cast<QComboBox *>(widget);
    return list ? list->lineEdit() : qobject_cast<QLineEdit *>(widget);
}

} // namespace

void addConverter(const QString &name, const Converter &converter) { converters()[name] = converter; }

Binder::Binder(QWidget *form, Settings *settings) : QObject(form), _settings(settings) {
    for (QWidget *widget : form->findChildren<QWidget *>()) {
        if (const QString key = widget->property("settingsKey").toString(); !key.isEmpty())
            bind(widget, key);
        if (const QString key = widget->property("enabledKey").toString(); !key.isEmpty())
            _switched.push_back(switchedBy(widget, key));
    }
    connect(settings, &Settings::changed, this, &Binder::show);
    show(QString());
}

Binder::Switched Binder::switchedBy(QWidget *widget, const QString &key) {
    if (key.contains('='))
        return {widget, key.section('=', 0, 0), key.section('=', 1)};
    return key.startsWith('!') ? Switched{widget, key.mid(1), false} : Switched{widget, key, true};
}

bool Binder::Switched::isEnabled(const QVariant &value) const {
    return by.typeId() == QMetaType::Bool ? value.toBool() == by.toBool() : value.toString() == by.toString();
}

Binder::~Binder() {
    for (const Field &field : _fields)
        delete field.control;
}

void Binder::bind(QWidget *widget, const QString &key) {
    const QString name = widget->property("converter").toString();
    const Converter converter = converters().value(name);
    Control *control = nullptr;
    if (name.isEmpty() || converters().contains(name))
        control = Control::of(widget, [=, this](const QVariant &entered) {
            const bool makesSense = enter(key, converter, entered);
            if (QLineEdit *field = fieldOf(widget); field && !makesSense)
                Refusal::show(field, converter.help ? converter.help() : QString());
            return makesSense;
        });
    if (control)
        return _fields.push_back({control, key, converter});
    qCCritical(logger) << "No way to show" << key << name << "in" << widget;
    widget->setEnabled(false);
}

void Binder::show(const QString &key) {
    for (const Field &field : _fields) {
        if (!field.control || !(key.isEmpty() || key == field.key))
            continue;
        const QVariant value = _settings->value(field.key);
        field.control->show(field.converter.shown ? field.converter.shown(value) : value);
    }
    for (const Switched &switched : _switched)
        if (switched.widget && (key.isEmpty() || key == switched.key))
            switched.widget->setEnabled(switched.isEnabled(_settings->value(switched.key)));
}

bool Binder::enter(const QString &key, const Converter &converter, const QVariant &entered) {
    if (!_settings)
        return true;
    const QVariant before = _settings->value(key);
    // The text may be less exact than the value. If it hasn't changed, the value is kept.
    if (!converter.shown || converter.shown(before) != entered) {
        const QVariant value = converter.entered ? converter.entered(entered) : entered;
        if (!value.isValid())
            return false;
        _settings->setValue(key, inTypeOf(before, value));
    }
    show(key); // the settings may have changed the value
    return true;
}

bool Binder::commit() {
    for (const Field &field : _fields) {
        if (!field.control || field.control->commit())
            continue;
        auto *widget = static_cast<QWidget *>(field.control->parent());
        if (!widget->isEnabled()) // a disabled control has no effect, and the user couldn't correct it
            continue;
        widget->setFocus();
        QMetaObject::invokeMethod(widget, "selectAll");
        return false;
    }
    return true;
}

} // namespace platform
