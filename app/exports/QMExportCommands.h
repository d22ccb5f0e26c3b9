#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "app/exports/Segments.h"

#include <QCoreApplication>

/// Commands that save parts of a document in new files, without changing the document.
class QMExportCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMExportCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    /// A part of the document that is exported.
    struct Part {
        std::shared_ptr<QMTrack> track; ///< null for all tracks
        std::function<Segment(const SoundContents &)> segment;
    };

    void exportTrack();
    void saveSelectionAs();
    void splitAccordingToMarkers();
    void exportToLibrary();

    /// Lets the user choose a file. Remembers its format under `formatKey`.
    void askWhere(const QString &title, const QString &addition, const QString &formatKey, const Part &part);
    MayCutOff mayCutOff();
    void write(const Part &part, const QString &path, const SaveChoice &choice);
    void split(const QString &folder, const SaveChoice &choice);
};
