#include "app/document/QMSoundDocument.h"
#include "app/window/QMNavigationDelegate.h"
#include "app/window/QMSoundWindowController.h"
#include "framework/controls/Converters.h"

void loadWindow() {
    addConverters([]() -> QMTimeBase {
        const auto document = QMSoundDocument::current();
        return document ? QMTimeBase{document->rate(), double(document->beats())} : QMTimeBase();
    });
    QMSoundDocument::setWindowMaker([](const std::shared_ptr<QMSoundDocument> &document) {
        return new QMSoundWindowController(document);
    });
    static auto *navigator = new QMNavigationDelegate; // exists as long as the program runs
    navigator->addToMenu();
}
