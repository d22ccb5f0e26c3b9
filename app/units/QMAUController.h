#pragma once

#include "app/units/EffectsController.h"

class OpenUnit;
class QMAUContainer;
class QMAUWrapper;
class QMTaskController;
class UnitValues;

/// The window of an effect unit, with its view and its presets, which can be imported from and exported to
/// files. It appears when the unit's view is ready, and closes when the unit ends.
class QMAUController : public EffectsController {
    Q_OBJECT
public:
    enum Kind {
        Sheet,  ///< has OK and a preview, for a unit that will be applied
        Window, ///< stays open beside other windows, and applies changes at once
    };
    explicit QMAUController(const std::shared_ptr<QMAUWrapper> &unit, Kind kind = Sheet);
    ~QMAUController() override;

    /// Shows the window beside another one, with which it closes. Calls `changed` whenever the unit has new
    /// settings.
    void showBeside(QWidget *window, const std::function<void()> &changed);
    /// Adds a widget below the view.
    void addBelow(QWidget *widget);

    OpenUnit &unit() const;
    /// Returns whether the window is waiting for the unit's view, and will appear then.
    bool isOpening() const { return _opening != nullptr; }

    /// Returns an empty map until settings have been set, so that the dialog begins with those of the last
    /// time.
    QVariantMap settings() const override;
    void doSetSettings(const QVariantMap &settings) override;
    QVariantList factorySettings() const override;
    void addToMenu(QMenu &menu, QMSettingsController &presets) override;

    void done(int answer) override;

protected:
    Effects effects() const override;
    void appear() override;

private:
    QMAUController(const std::shared_ptr<QMAUWrapper> &unit, Kind kind, std::unique_ptr<UnitValues> values);
    void waitForView();
    void unitFailed();
    void moveToLastPlace();

    const std::shared_ptr<QMAUWrapper> _unit;
    const Kind _kind;
    UnitValues &_values;
    QMAUContainer *const _view;
    std::shared_ptr<QMTaskController> _opening; ///< shows that the view is being opened; null otherwise
    bool _wasSet = false;
};
