#pragma once

#include <QObject>
#include <QVariantMap>

class QMEditPresetsController;
class QMSettingsController;
class QMenu;
class QPushButton;

/// An object whose settings have presets, such as an effect's dialog or a panel of the preferences.
class QMSettingsOwner {
public:
    virtual ~QMSettingsOwner() = default;

    /// Returns the key under which the user defaults store the presets. With "-Current" behind it, it is the
    /// key of the last settings.
    virtual QString settingsName() const = 0;
    virtual QVariantMap settings() const = 0; ///< empty before the first ones are set
    virtual QVariantMap defaultSettings() const = 0;
    virtual void doSetSettings(const QVariantMap &settings) = 0;

    /// Returns the presets to use while the user defaults have none under its name.
    virtual QVariantList factorySettings() const { return {}; }

    /// Adds more entries to the end of the presets' menu.
    virtual void addToMenu(QMenu &, QMSettingsController &) {}

    /// Enters the text that is being typed. If it isn't valid, returns false, and the presets stay as they
    /// are.
    virtual bool commitEditing() { return true; }
};

/// Turns a button into the menu of its owner's presets. A preset is a map of "name" and "value", the
/// settings.
class QMSettingsController : public QObject {
    Q_OBJECT
public:
    /// The button becomes the parent.
    QMSettingsController(QMSettingsOwner *owner, QPushButton *button);

    /// Gives an owner without settings the last ones, or else the first preset, or else its defaults.
    void readSettings();
    /// Stores the owner's settings as the last ones.
    void saveSettings() const;

    /// Return or set the presets. An empty list brings back the owner's factory presets.
    QVariantList settings() const;
    void setSettings(const QVariantList &presets);

    /// Applies a preset to the owner. An empty map means that the owner's settings belong to no preset any
    /// more. If the user has changed the settings since the last preset was applied, asks first whether to
    /// save the changes in that preset.
    void setCurrent(const QVariantMap &preset);

    /// Shows whether the owner's settings are still those of the preset. Call this after each change of the
    /// settings.
    void followSettings();
    /// Call this when the owner has added settings that were missing, so that they don't count as changes by
    /// the user.
    void noteCompleted();

protected:
    static constexpr const char *SaveEntry = "savePreset"; ///< the object name of that action in the menu
    virtual void rebuildMenu(QMenu &menu);
    virtual QMEditPresetsController *makeEditor() const;

private:
    QVariantList factorySettings() const;
    QVariantMap presetWith(const QVariantMap &value) const;
    void makeCurrent(const QVariantMap &preset);
    void rememberCurrent(const QVariantMap &preset); ///< does not change the owner's settings
    QVariantMap keepChanges();                       ///< returns the current preset with the changed settings
    void addSetting();
    void addPreset(const QString &name);
    void editSettings();
    void takeEdited(const QVariantList &presets);
    void revertToDefaults();

    QMSettingsOwner *const _owner;
    QPushButton *const _button;
    QVariantMap _current; ///< without a name if it is none of the presets
    QVariantMap _applied; ///< the owner's settings after the preset was applied
    bool _isUnchanged = true;
};
