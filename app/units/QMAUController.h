#pragma once

#include "app/units/EffectsController.h"

class OpenUnit;
class QMAUContainer;
class QMAUWrapper;
class QMTaskController;
class UnitValues;

/// The window of an effect unit: its view, and presets, which can also come from files and go there. It
/// appears as soon as the unit has its view, and goes when the unit ends.
class QMAUController : public EffectsController {
    Q_OBJECT
public:
    enum Kind {
        Sheet,  ///< with OK and a preview, for the unit that is to be applied
        Window, ///< stays open beside others, and what the user changes counts at once
    };
    explicit QMAUController(const std::shared_ptr<QMAUWrapper> &unit, Kind kind = Sheet);
    ~QMAUController() override;

    /// Beside the window that the unit belongs to, and gone with it. The function is called whenever the unit
    /// has new settings.
    void showBeside(QWidget *window, const std::function<void()> &changed);
    /// Puts a widget of the unit's user below the view.
    void addBelow(QWidget *widget);

    OpenUnit &unit() const;
    /// It is wanted, and appears when the unit has its view.
    bool isOpening() const { return _opening != nullptr; }

    /// Empty until it has been given some, so that it begins with the last ones.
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
    std::shared_ptr<QMTaskController> _opening; ///< null: nobody waits for the view
    bool _wasSet = false;
};
