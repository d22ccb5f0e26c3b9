#pragma once

#include "app/document/QMSoundSaveController.h"
#include "app/exports/Segments.h"
#include "framework/model/QMMarkerList.h"

class QLabel;

/// Asks for the folder in which the parts of a sound are saved, for their format, and for the markers between
/// them.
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
    void showRest(const std::vector<Segment> &segments);
    void askToReplace();

    const QMMarkerList::Markers _markers;
    const int64_t _length; ///< in frames
    const double _rate, _tempo;
    QLabel *_rest = nullptr; ///< tells how much sound won't be in any file
};
