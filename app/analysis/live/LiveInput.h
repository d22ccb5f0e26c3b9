#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "platform/events/Notifications.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QMRealTimeCapture;
class QToolButton;

/// The controls with which the user chooses what a live window shows, holds the picture, and listens to the
/// input. As long as they are seen, there is a capture.
class LiveInput : public QWidget {
    Q_OBJECT
public:
    LiveInput();
    ~LiveInput() override;

    const QMDeviceDescription &input() const { return _input; }
    void setInput(const QMDeviceDescription &input);
    bool isHeld() const;
    void toggleHold();

Q_SIGNALS:
    /// There is more to show, and the user hasn't held the picture.
    void advanced(const QMRealTimeCapture &capture);
    /// What comes now has nothing to do with what came before.
    void restarted();
    /// Why nothing is heard, or empty.
    void problemChanged(const QString &problem);

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void fillList();
    void followList(const platform::Notice &) { fillList(); }
    void setCapture(const std::shared_ptr<QMRealTimeCapture> &capture);
    void follow();
    void showPlayThrough();
    void showProblem();

    QMDeviceDescription _input;
    std::vector<QMDeviceDescription> _inputs;    ///< of the list
    std::shared_ptr<QMRealTimeCapture> _capture; ///< null while hidden
    bool _isNew = true; ///< what comes next doesn't go on where the last picture ended
    QToolButton *_hold;
    QComboBox *_list;
    QCheckBox *_listen;
};
