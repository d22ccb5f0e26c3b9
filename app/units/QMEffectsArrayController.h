#pragma once

#include "app/units/EffectRows.h"
#include "platform/events/Notifications.h"

#include <QElapsedTimer>
#include <QPointer>
#include <vector>

class QMAUController;
class QMAUWrapper;
class QMSoundDocument;

/// The rack of a track. Changes by the user can be undone and are heard at once. It opens the windows of its
/// effects, which close with it.
class QMEffectsArrayController : public EffectRows {
    Q_OBJECT
public:
    QMEffectsArrayController(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document,
                             QObject *parent);
    ~QMEffectsArrayController() override;

    /// Replaces the rack of a track, as an undoable step.
    static void setRack(QMSoundDocument &document, const std::shared_ptr<QMTrack> &track,
                        const Effects &effects, const QString &undoName);

    /// Opens the windows of these effects beside another window.
    void editEffects(const QList<int> &rows, QWidget *window);

protected:
    void change(const Effects &effects, const QString &undoName) override;
    void setBypass(const std::shared_ptr<QMEffectUnit> &effect, bool bypass) override;

private:
    struct Editor {
        QPointer<QMAUController> window;
        std::shared_ptr<QMEffectUnit> effect;
        QVariantMap settings;           ///< the settings that the window shows
        QElapsedTimer sinceChange = {}; ///< the time since the last change of a value
        int64_t step = 0;               ///< the state of the document when these changes began
    };

    void rackChanged(const platform::Notice &);
    void edit(const std::shared_ptr<QMEffectUnit> &effect, QWidget *window);
    void settingsChanged(const std::shared_ptr<QMAUWrapper> &effect);

    const std::shared_ptr<QMTrack> _track;
    QMSoundDocument &_document;
    std::vector<Editor> _editors;
};
