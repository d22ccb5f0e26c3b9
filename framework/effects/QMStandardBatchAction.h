#pragma once

#include "framework/effects/QMBatchAction.h"

class QMSettingsDialog;

/// A batch action with settings, which the dialog of its effect changes.
class QMStandardBatchAction : public QMBatchAction {
public:
    QMStandardBatchAction(const QString &className, const QString &title, const QVariant &settings) :
        QMBatchAction(className, title), _settings(settings) {}

    /// As a rule a map.
    QVariant settings() const { return _settings; }
    void setSettings(const QVariant &settings) { _settings = settings; }

    QString name() const override { return nameWithSettings(_settings); }
    virtual QString nameWithSettings(const QVariant &) const { return title(); }

    bool hasSettings() const override { return true; }
    void doSettings(QWidget *window, const std::function<void()> &changed = {}) override;

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    /// A new dialog, or null where there is nothing to choose.
    virtual QMSettingsDialog *makeController() const { return nullptr; }

private:
    QVariant _settings;
};
