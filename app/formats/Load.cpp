#include "app/document/QMSoundDocument.h"
#include "app/formats/QMAIFFFormat.h"
#include "app/formats/QMAUFormat.h"
#include "app/formats/QMRawExportController.h"
#include "app/formats/QMSoundDesignerFormat.h"
#include "app/formats/QMVelmoraFormat.h"
#include "app/formats/QMWaveFormat.h"
#include "app/formats/RawImport.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/formats/QMSoundFormatManager.h"

/// Registers the formats. The first one that recognises a file opens it.
void addFormats() {
    QMSoundFormatManager &manager = QMSoundFormatManager::sharedInstance();
    manager.addFormat(std::make_shared<QMVelmoraFormat>());
    manager.addFormat(std::make_shared<QMWaveFormat>());
    manager.addFormat(std::make_shared<QMAIFFFormat>());
    manager.addFormat(std::make_shared<QMAUFormat>());
    manager.addFormat(std::make_shared<QMSoundDesignerFormat>());
}

void loadFormats() {
    addFormats();
    static RawImport import;
    QMVelmoraApplication::sharedInstance().delegate("importRawData:", &import);
    QMSoundDocument::addCommands<QMRawExportController>();
}
