#pragma once

#include "framework/effects/QMBatchAction.h"
#include "platform/audio/AudioBuffers.h"

class QMSettingsDialog;
class QMSoundSelection;

/// An effect as an action: commands do it with a range of a track, batches with what is selected in
/// each. Most have settings, which the dialog of the effect changes.
class QMStandardBatchAction : public QMBatchAction {
public:
    QMStandardBatchAction(const QString &className, const QString &title, const QVariant &settings) :
        QMBatchAction(className, title), _settings(settings) {}

    /// As a rule a map.
    QVariant settings() const { return _settings; }
    void setSettings(const QVariant &settings) { _settings = settings; }

    /// What it is remembered with, to be repeated: a map, or nothing. Unless told, its settings.
    virtual QVariant recorded() const { return _settings; }
    virtual void setRecorded(const QVariantMap &recorded) { _settings = recorded; }

    QString name() const override { return nameWithSettings(_settings); }
    virtual QString nameWithSettings(const QVariant &) const { return title(); }

    /// What the user reads while it works.
    virtual QString taskName() const;

    bool hasSettings() const override { return true; }
    void doSettings(QWidget *window, const std::function<void()> &changed = {}) override;
    /// A new dialog, or null where there is nothing to choose.
    virtual QMSettingsDialog *makeController() const { return nullptr; }
    /// What that dialog shows and changes. Unless told, the settings.
    virtual QVariantMap shown() const { return _settings.toMap(); }
    virtual void setShown(const QVariantMap &shown) { _settings = shown; }

    /// Whether it suits a track of which that is selected. Menus ask often.
    virtual bool canChange(const QMTrack &track, const QMSoundSelection &selected) const;
    /// Does it to what is selected, as one undo step, for whoever has access to the track. Fails where it
    /// doesn't suit.
    platform::Result<> applyTo(QMTrack &track, const QMSoundSelection &selected, QMProcessing &task) const;
    /// Whether it has nothing to do in such a track. Menus don't offer it there, and batches go on.
    virtual bool leaves(const QMTrack & /*track*/, const QMSoundSelection & /*selected*/) const {
        return false;
    }
    /// Does it to what is selected in every track.
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    /// It suits sounds with so many channels; unless told, with any.
    void setChannels(int least, int most) {
        _leastChannels = least;
        _mostChannels = most;
    }
    /// A place isn't enough for it.
    void setNeedsStretch() { _needsStretch = true; }

    /// As a rule applyToTrack() with a source that has these settings.
    virtual platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                                     QMProcessing &task) const = 0;

private:
    QVariant _settings;
    int _leastChannels = 1;
    int _mostChannels = platform::AudioBuffers::Most;
    bool _needsStretch = false;
};
