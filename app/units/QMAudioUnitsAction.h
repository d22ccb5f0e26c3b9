#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>
#include <QPointer>

class QMAUController;
struct QMAudioUnitsHolder;

/// Applies an installed effect unit. Its settings are the names "effect" and "manufacturer", and "data", the
/// settings of the unit.
class QMAudioUnitsAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMAudioUnitsAction)
public:
    QMAudioUnitsAction() : QMAudioUnitsAction(QVariantMap()) {}
    explicit QMAudioUnitsAction(const QVariantMap &settings) :
        QMStandardBatchAction("QMAudioUnitsAction", tr("Effect Units"), settings) {}

    static QVariantMap settingsFor(const QMAudioUnitsHolder &unit);
    /// Returns the number by which menu entries identify the unit. It stays the same while the editor runs.
    static int tagOf(const QMAudioUnitsHolder &unit);
    void choose(int tag);

    /// Records "identifier" and "settings" as one argument each.
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

    QString nameWithSettings(const QVariant &settings) const override;
    QString taskName() const override;

    /// Opens a window that stays open beside others, and applies changes at once.
    void doSettings(QWidget *window, const std::function<void()> &changed = {}) override;
    QMSettingsDialog *makeController() const override;
    QVariantMap shown() const override { return settings().toMap()["data"].toMap(); }
    void setShown(const QVariantMap &shown) override;

    double approximateDuration() const override { return 2; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    QString effect() const { return settings().toMap()["effect"].toString(); }

    QPointer<QMAUController> _window; ///< null if the settings aren't open
};
