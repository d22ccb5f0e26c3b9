#pragma once

#include "platform/events/Notifications.h"

#include <QLineEdit>

class QMSoundDocument;

/// Shows the start, the end or the length of the current track's selection, on the timeline. The user can
/// type another value.
class SelectionField : public QLineEdit {
    Q_OBJECT
public:
    enum Part { Start, End, Length };

    SelectionField(QMSoundDocument &document, Part part);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void focusInEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void follow();
    void unitChanged(const platform::Notice &) { follow(); }
    void enter();

    QMSoundDocument &_document;
    const Part _part;
    bool _isEntered = false; ///< by the mouse, whose button is still down
};
