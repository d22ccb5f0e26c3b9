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

/// A file on its way through the actions of a batch. At first all of its tracks is selected, and each action
/// works on what those before it have left selected.
struct QMBatchSound {
    QMTracks tracks;
    QVariantMap metadata = {};
    QString warning = {}; ///< what the user should know of it afterwards; empty: nothing
};

/// A step that the batch processor does with each file. Batch documents keep it under the name of its class.
class QMBatchAction : public platform::Archivable, public std::enable_shared_from_this<QMBatchAction> {
public:
    /// The title is what menus call the action.
    QMBatchAction(const QString &className, const QString &title) :
        _className(className), _title(title), _name(title) {}

    virtual QString title() const { return _title; }

    /// What lists call it: those with settings tell them.
    virtual QString name() const { return _name; }
    void setName(const QString &name) { _name = name; }

    virtual bool hasSettings() const { return false; }
    /// Lets the user change them, in a sheet on the window. The function is called when that has been done.
    virtual void doSettings(QWidget *, const std::function<void()> & /*changed*/ = {}) {}

    /// How long it takes in comparison with others, for the progress of the whole batch.
    virtual double approximateDuration() const { return 1; }

    /// Does it, and answers the sound for the next action. It may change the tracks that it is given. On a
    /// worker, where the same action may work on another file at the same time.
    virtual platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const = 0;

    QStringList archivedClasses() const override { return {_className, "QMBatchAction", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override;
    virtual void decode(const platform::ArchiveDecoder &decoder);

private:
    const QString _className;
    const QString _title;
    QString _name;
};
