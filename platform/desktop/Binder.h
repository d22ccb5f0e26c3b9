#pragma once

#include "platform/desktop/Settings.h"

#include <QPointer>
#include <QWidget>
#include <functional>

namespace platform {

class Control;

/// How a control shows a value, and what the user's entry means; an answer that isn't valid refuses the
/// entry.
struct Converter {
    std::function<QVariant(const QVariant &value)> shown;
    std::function<QVariant(const QVariant &entered)> entered;
    std::function<QString()> help = {}; ///< what to enter instead of what was refused
};

/// Makes a converter known to forms, by name, before they are bound.
void addConverter(const QString &name, const Converter &converter);

/// Ties the controls of a form to settings. Dynamic properties of the form say how:
///
///     settingsKey    the key whose value a control shows and changes
///     settingsValue  the value that a radio button stands for
///     converter      the name of what converts between the two
///     divisor        for a slider, which counts in whole steps: with 100, its 35 is a value of 0.35
///     enabledKey     the key that enables a control, or with "!" before it disables it, or with "=2" behind
///                    it enables it while that is the value
///
/// A list's entry stands for its data, or else for its index; a list that one can type into holds text. Only
/// what the user does changes the settings: showing never does, nor does code that fills a list or sets a
/// range.
class Binder : public QObject {
public:
    /// Belongs to the form.
    Binder(QWidget *form, Settings *settings);
    ~Binder() override;

    Settings *settings() const { return _settings; } ///< null when they are gone

    /// Takes over what is being typed: before OK, and before a preset is applied or saved. No: it is not
    /// valid, and has the focus.
    [[nodiscard]] bool commit();

private:
    struct Field {
        QPointer<Control> control;
        QString key;
        Converter converter;
    };
    struct Switched {
        QPointer<QWidget> widget;
        QString key;
        QVariant by; ///< the key's value that enables it: yes, no, or a text
        bool isEnabled(const QVariant &value) const;
    };

    static Switched switchedBy(QWidget *widget, const QString &key);
    void bind(QWidget *widget, const QString &key);
    void show(const QString &key);
    bool enter(const QString &key, const Converter &converter, const QVariant &entered);

    QPointer<Settings> _settings;
    std::vector<Field> _fields;
    std::vector<Switched> _switched;
};

} // namespace platform
