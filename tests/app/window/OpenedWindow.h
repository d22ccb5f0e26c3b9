#pragma once

#include "app/document/QMSoundDocument.h"
#include "app/window/QMSoundWindowController.h"
#include "tests/support/Hands.h"

/// Returns the window of a document, in front and with a fixed size.
inline QMSoundWindowController *openedWindow(const QMSoundDocument &document) {
    auto *window = dynamic_cast<QMSoundWindowController *>(document.window());
    window->resize(760, 560);
    activate(*window);
    // The document posts its changes a little later.
    QTest::qWait(1);
    return window;
}
