#pragma once

#include <QWidget>

namespace platform {
class Settings;
}

/// A panel of the preferences: a form whose controls change the user defaults at once.
class QMBasicPrefsPanel : public QWidget {
public:
    /// Creates a panel from a form. If its controls only have keys of user defaults, it needs no class of its
    /// own.
    explicit QMBasicPrefsPanel(const QString &form);
    /// Creates a panel whose controls show other settings. The panel becomes their owner.
    QMBasicPrefsPanel(const QString &form, platform::Settings *settings);

    virtual void didSelect() {}   ///< called when the panel is shown, also when the window opens
    virtual void didUnselect() {} ///< called when the panel is left, also when the window closes

protected:
    platform::Settings &controls() const { return *_settings; } ///< the settings that the controls show

private:
    platform::Settings *const _settings;
};
