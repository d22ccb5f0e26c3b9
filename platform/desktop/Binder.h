#pragma once

#include "platform/desktop/Settings.h"

#include <QPointer>
#include <QWidget>
#include <functional>

namespace platform {

class Control;

/// Converts a value for a control, and the user's entry back. If the converted entry is invalid, it is
/// refused.
struct Converter {
    std::function<QVariant(const QVariant &value)> shown;
    std::function<QVariant(const QVariant &entered)> entered;
    std::function<QString()> help = {}; ///< describes a valid entry after one was refused
};

/// Registers a converter under the name by which forms refer to it. Call this before binding them.
void addConverter(const QString &name, const Converter &converter);

/// Connects the controls of a form with settings. Dynamic properties of the form say how:
///
///     settingsKey    the key whose value a control shows and changes
///     settingsValue  the value that a radio button stands for
///     converter      the name of what converts between the two
///     divisor        for a slider, which counts in whole steps: with 100, its 35 is a value of 0.35
///     enabledKey     the key that enables a control, or with "!" before it disables it, or with "=2" behind
///                    it enables it while that is the value
///
/// The value of a list's entry is its data, or else its index; a list that one can type into has text as its
/// value. Only the user's actions change the settings: showing a value never does, nor does code that fills a
/// list or sets a range.
class Binder : public QObject {
public:
    /// The form becomes the parent of the binder.
    Binder(QWidget *form, Settings *settings);
    ~Binder() override;

    Settings *settings() const { return _settings; } ///< null when the settings have been destroyed

    /// Accepts the text that is being typed. Call this before OK, and before a preset is applied or saved.
    /// Returns false if the text isn't valid; its field then has the focus.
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
        QVariant by; ///< the value of the key that enables the widget: true, false, or a text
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
