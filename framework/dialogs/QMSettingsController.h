#pragma once

#include <QObject>
#include <QVariantMap>

class QMEditPresetsController;
class QMSettingsController;
class QMenu;
class QPushButton;

/// Whose settings have presets: an effect's dialog, a panel of the preferences.
class QMSettingsOwner {
public:
    virtual ~QMSettingsOwner() = default;

    /// Under which the user defaults keep the presets, and with "-Current" behind it the last settings.
    virtual QString settingsName() const = 0;
    virtual QVariantMap settings() const = 0; ///< empty: it has none yet
    virtual QVariantMap defaultSettings() const = 0;
    virtual void doSetSettings(const QVariantMap &settings) = 0;

    /// Presets that it comes with, where the user defaults have none for its name.
    virtual QVariantList factorySettings() const { return {}; }

    /// Entries of its own at the end of the presets' menu.
    virtual void addToMenu(QMenu &, QMSettingsController &) {}

    /// Takes over what is being typed. No: it is not valid, and nothing is done with presets.
    virtual bool commitEditing() { return true; }
};

/// Makes a button into the menu of its owner's presets. A preset is a map of "name" and "value", the
/// settings.
class QMSettingsController : public QObject {
    Q_OBJECT
public:
    /// Belongs to the button.
    QMSettingsController(QMSettingsOwner *owner, QPushButton *button);

    /// Gives an owner without settings the last ones, or else the first preset, or else its defaults.
    void readSettings();
    /// Remembers the owner's settings as the last ones.
    void saveSettings() const;

    /// The presets. Without any, the owner has again those that it comes with.
    QVariantList settings() const;
    void setSettings(const QVariantList &presets);

    /// Gives the owner the settings of a preset; an empty one: it has a preset no more. Where the user has
    /// changed the settings since the last preset, asks first whether that should keep them.
    void setCurrent(const QVariantMap &preset);

    /// Shows whether the owner still has its preset. To be called after each change of its settings.
    void followSettings();
    /// To be called when the owner has filled in what its settings left out: nobody has changed anything.
    void noteCompleted();

protected:
    static constexpr const char *SaveEntry = "savePreset"; ///< the name of that action in the menu
    virtual void rebuildMenu(QMenu &menu);
    virtual QMEditPresetsController *makeEditor() const;

private:
    QVariantList factorySettings() const;
    QVariantMap presetWith(const QVariantMap &value) const;
    void makeCurrent(const QVariantMap &preset);
    void rememberCurrent(const QVariantMap &preset); ///< the owner has its settings already
    QVariantMap keepChanges();                       ///< the current preset, as it is now
    void addSetting();
    void addPreset(const QString &name);
    void editSettings();
    void takeEdited(const QVariantList &presets);
    void revertToDefaults();

    QMSettingsOwner *const _owner;
    QPushButton *const _button;
    QVariantMap _current; ///< has no name when it is none of the presets
    QVariantMap _applied; ///< what the owner made of it
    bool _isUnchanged = true;
};
