#pragma once

#include "app/document/QMSoundDocument.h"
#include "app/window/QMSoundWindowController.h"
#include "tests/support/Hands.h"

/// The window of a document, in front and at a size that tests can count on.
inline QMSoundWindowController *openedWindow(const QMSoundDocument &document) {
    auto *window = dynamic_cast<QMSoundWindowController *>(document.window());
    window->resize(760, 560);
    activate(*window);
    QTest::qWait(1); // the document tells of its changes a little later
    return window;
}
