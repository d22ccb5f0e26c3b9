#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// Adds and removes tracks, splits and joins clips, and selects.
class QMTrackCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMTrackCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void newTrack();
    void newMonoTrack() { addEmptyTrack(1); }
    void newStereoTrack() { addEmptyTrack(2); }
    void duplicateTrack();
    void deleteTrack();
    void insertGap();
    void mergeClip(const platform::CommandItem &item);
    void selectAll();
    void mapToAll();
    void addMarker();

    void addEmptyTrack(int channels);
};
