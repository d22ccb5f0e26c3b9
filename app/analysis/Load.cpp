/*
 * Connects the analysis to the program: its commands to sound documents, its opener to the
 * sonogram suffix, and its live windows.
 */
#include "app/analysis/QMAnalysisCommands.h"
#include "app/analysis/QMSonogramDocument.h"
#include "app/analysis/SonogramFile.h"
#include "app/analysis/live/LiveWindows.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"

void loadAnalysis() {
    QMSoundDocument::addCommands<QMAnalysisCommands>();
    Documents::shared().addOpener(&QMSonogramDocument::openFile, SonogramFile::Suffix);
    loadLiveWindows();
}
