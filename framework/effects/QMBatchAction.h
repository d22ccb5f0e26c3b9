#pragma once

#include "platform/base/KeyedArchive.h"
#include "platform/base/Result.h"

#include <QVariantMap>
#include <functional>
#include <memory>
#include <vector>

class QMProcessing;
class QMTrack;
class QWidget;

using QMTracks = std::vector<std::shared_ptr<QMTrack>>;

/// A file that passes through the actions of a batch. At first all of its tracks are selected; each action
/// works on the selection that the previous ones have left.
struct QMBatchSound {
    QMTracks tracks;
    QVariantMap metadata = {};
    QString warning = {}; ///< a warning for the user at the end; empty if there is none
};

/// A step of the batch processor, carried out for each file. Batch documents store it under the name of its
/// class.
class QMBatchAction : public platform::Archivable, public std::enable_shared_from_this<QMBatchAction> {
public:
    /// The title is the name of the action in menus.
    QMBatchAction(const QString &className, const QString &title) :
        _className(className), _title(title), _name(title) {}

    virtual QString title() const { return _title; }

    /// Returns the name of the action in lists, which includes its settings.
    virtual QString name() const { return _name; }
    void setName(const QString &name) { _name = name; }

    virtual bool hasSettings() const { return false; }
    /// Lets the user change the settings in a sheet on the window, and calls changed when that is done.
    virtual void doSettings(QWidget *, const std::function<void()> & /*changed*/ = {}) {}

    /// Returns the duration relative to other actions, for the progress of the whole batch.
    virtual double approximateDuration() const { return 1; }

    /// Carries out the action, and returns the sound for the next one. It may change the tracks that it is
    /// given. Called on a worker thread, while the same action may work on another file.
    virtual platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const = 0;

    QStringList archivedClasses() const override { return {_className, "QMBatchAction", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override;
    virtual void decode(const platform::ArchiveDecoder &decoder);

private:
    const QString _className;
    const QString _title;
    QString _name;
};
