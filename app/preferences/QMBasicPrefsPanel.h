#pragma once

#include <QWidget>

namespace platform {
class Settings;
}

/// A pane of the preferences: a form whose controls change the user defaults at once.
class QMBasicPrefsPanel : public QWidget {
public:
    /// A form of controls with the keys of user defaults needs no class of its own.
    explicit QMBasicPrefsPanel(const QString &form);
    /// For controls that show other settings, which the panel takes over.
    QMBasicPrefsPanel(const QString &form, platform::Settings *settings);

    virtual void didSelect() {}   ///< also when the window opens
    virtual void didUnselect() {} ///< also when it closes

protected:
    platform::Settings &controls() const { return *_settings; } ///< what they show

private:
    platform::Settings *const _settings;
};
