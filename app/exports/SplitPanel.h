#pragma once

#include "app/document/QMSoundSaveController.h"
#include "framework/model/QMMarkerList.h"

/// Asks for the folder into which a sound is split, for the format of the files, and for the markers that
/// part them.
class SplitPanel : public QMSoundSaveController {
    Q_DECLARE_TR_FUNCTIONS(SplitPanel)
public:
    SplitPanel(const SoundContents &contents, const QMMarkerList::Markers &markers, QWidget *window);

    QString folder() const { return selectedFiles().value(0); }
    void accept() override;

protected:
    QString fileName(const QString &typed) const override { return typed; }

private:
    void addOptions();
    void updateButton();

    const QMMarkerList::Markers _markers;
};
