#pragma once

#include "app/units/EffectRows.h"
#include "platform/events/Notifications.h"

#include <QPointer>
#include <vector>

class QMAUController;
class QMSoundDocument;

/// The rack of a track. What the user does with it can be undone, and is heard at once. Opens the windows of
/// its effects, which go with them.
class QMEffectsArrayController : public EffectRows {
    Q_OBJECT
public:
    QMEffectsArrayController(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document,
                             QObject *parent);
    ~QMEffectsArrayController() override;

    /// Gives a track another rack, as a step that can be undone.
    static void setRack(QMSoundDocument &document, const std::shared_ptr<QMTrack> &track,
                        const Effects &effects, const QString &undoName);

    /// Opens the windows of these rows, beside that window.
    void editEffects(const QList<int> &rows, QWidget *window);

protected:
    void change(const Effects &effects, const QString &undoName) override;
    void setBypass(const std::shared_ptr<QMEffectUnit> &effect, bool bypass) override;

private:
    struct Editor {
        QPointer<QMAUController> window;
        std::shared_ptr<QMEffectUnit> effect;
    };

    void rackChanged(const platform::Notice &);
    void edit(const std::shared_ptr<QMEffectUnit> &effect, QWidget *window);

    const std::shared_ptr<QMTrack> _track;
    QMSoundDocument &_document;
    std::vector<Editor> _editors;
};
