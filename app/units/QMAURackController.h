#pragma once

#include "app/units/EffectsController.h"

class EffectList;
class EffectRows;
class QMAUContainer;
class QMAUWrapper;
class QMEffectUnit;
class QLabel;
class QVBoxLayout;

/// A dialog in which the user combines effect units, changes their settings, and hears the result. Its
/// settings have a list of the units under "effects".
class QMAURackController : public EffectsController {
    Q_OBJECT
public:
    QMAURackController();

    QVariantMap settings() const override;
    void doSetSettings(const QVariantMap &settings) override;
    void ok() override; ///< closes the dialog without a change if the rack is empty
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
    QVBoxLayout *const _place; ///< contains the views, of which one is visible
    QLabel *const _hint;       ///< visible while there is no view
    /// The views of units in the rack that have been selected so far.
    QHash<std::shared_ptr<QMEffectUnit>, QPointer<QMAUContainer>> _views;
};
