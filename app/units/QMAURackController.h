#pragma once

#include "app/units/EffectsController.h"

class EffectList;
class EffectRows;
class QMAUContainer;
class QMAUWrapper;
class QMEffectUnit;
class QLabel;
class QVBoxLayout;

/// Where the user puts effect units in a row, sets each, and hears all of them. Its settings are a list of
/// them under "effects".
class QMAURackController : public EffectsController {
    Q_OBJECT
public:
    QMAURackController();

    QVariantMap settings() const override;
    void doSetSettings(const QVariantMap &settings) override;
    void ok() override; ///< an empty rack changes nothing
    void done(int answer) override;

protected:
    Effects effects() const override;

private:
    void rackChanged();
    void showSelected();
    void showView(const QMAUContainer *view);
    void fitWindow();
    QMAUContainer *newView(const std::shared_ptr<QMAUWrapper> &unit);

    EffectRows *const _rows;
    EffectList *const _list;
    QVBoxLayout *const _place; ///< of the views, of which one is visible
    QLabel *const _hint;       ///< stands there while there is none
    /// Of the units in the rack that were selected so far.
    QHash<std::shared_ptr<QMEffectUnit>, QPointer<QMAUContainer>> _views;
};
