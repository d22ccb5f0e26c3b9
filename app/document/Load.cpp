#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"

void loadSoundDocuments() {
    Documents::shared().setMaker([] { QMSoundDocument::newDocument(); });
    Documents::shared().addOpener(&QMSoundDocument::openFile);
}
