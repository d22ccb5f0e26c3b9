#pragma once

#include "framework/effects/QMBatchAction.h"
#include "platform/audio/AudioBuffers.h"

class QMSettingsDialog;
class QMSoundSelection;

/// An effect as an action. Commands apply it to a range of a track, batches to the selection in each track.
/// Most have settings, which the user changes in the effect's dialog.
class QMStandardBatchAction : public QMBatchAction {
public:
    QMStandardBatchAction(const QString &className, const QString &title, const QVariant &settings) :
        QMBatchAction(className, title), _settings(settings) {}

    /// Returns the settings, usually a map.
    QVariant settings() const { return _settings; }
    void setSettings(const QVariant &settings) { _settings = settings; }

    /// Returns the settings to record for repeating the action: a map, or nothing. By default, these are its
    /// settings.
    virtual QVariant recorded() const { return _settings; }
    virtual void setRecorded(const QVariantMap &recorded) { _settings = recorded; }

    QString name() const override { return nameWithSettings(_settings); }
    virtual QString nameWithSettings(const QVariant &) const { return title(); }

    /// Returns the text that is shown while the action runs.
    virtual QString taskName() const;

    bool hasSettings() const override { return true; }
    void doSettings(QWidget *window, const std::function<void()> &changed = {}) override;
    /// Creates the dialog for the settings. Returns null if there are none.
    virtual QMSettingsDialog *makeController() const { return nullptr; }
    /// Return and set the values that the dialog shows. By default, these are the settings.
    virtual QVariantMap shown() const { return _settings.toMap(); }
    virtual void setShown(const QVariantMap &shown) { _settings = shown; }

    /// Returns whether the action can be applied to this selection of a track. Menus call this often.
    virtual bool canChange(const QMTrack &track, const QMSoundSelection &selected) const;
    /// Applies the action to the selection, as one undo step. The caller must have access to the track. Fails
    /// if canChange() is false.
    platform::Result<> applyTo(QMTrack &track, const QMSoundSelection &selected, QMProcessing &task) const;
    /// Returns whether the action would change nothing in this selection. Menus disable it then, and batches
    /// continue without an error.
    virtual bool leaves(const QMTrack & /*track*/, const QMSoundSelection & /*selected*/) const {
        return false;
    }
    /// Applies the action to the selection in every track.
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    /// Limits the number of channels of the sounds that it supports; by default any number is supported.
    void setChannels(int least, int most) {
        _leastChannels = least;
        _mostChannels = most;
    }
    /// Makes the action require a selected range, and not only a position.
    void setNeedsStretch() { _needsStretch = true; }

    /// Applies the settings to the selection, usually by applyToTrack() with a source.
    virtual platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                                     QMProcessing &task) const = 0;

private:
    QVariant _settings;
    int _leastChannels = 1;
    int _mostChannels = platform::AudioBuffers::Most;
    bool _needsStretch = false;
};
