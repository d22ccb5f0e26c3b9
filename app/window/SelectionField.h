#pragma once

#include "platform/events/Notifications.h"

#include <QLineEdit>

class QMSoundDocument;

/// The start, the end or the length of what is selected in the current track, on the timeline. The user may
/// type another one.
class SelectionField : public QLineEdit {
    Q_OBJECT
public:
    enum Part { Start, End, Length };

    SelectionField(QMSoundDocument &document, Part part);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void follow();
    void unitChanged(const platform::Notice &) { follow(); }
    void enter();

    QMSoundDocument &_document;
    const Part _part;
};
