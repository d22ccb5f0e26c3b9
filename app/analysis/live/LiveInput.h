#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "platform/events/Notifications.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QMRealTimeCapture;
class QToolButton;

/// The controls for choosing the input of a live window, holding the picture, and listening to the input.
/// They capture the input as long as they are visible.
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
    /// Emitted when there is more to show, unless the user holds the picture.
    void advanced(const QMRealTimeCapture &capture);
    /// Emitted when the following sound doesn't continue the previous one.
    void restarted();
    /// Emitted with the reason why nothing can be heard, or with an empty text.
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
    std::vector<QMDeviceDescription> _inputs;    ///< in the order of the list
    std::shared_ptr<QMRealTimeCapture> _capture; ///< null while hidden
    bool _isNew = true;                          ///< the next sound doesn't continue the last picture
    QToolButton *_hold;
    QComboBox *_list;
    QCheckBox *_listen;
};
