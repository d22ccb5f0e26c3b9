#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "app/exports/Segments.h"

#include <QCoreApplication>

/// Makes new files of parts of a document, which stays as it is.
class QMExportCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMExportCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    /// What becomes a file.
    struct Part {
        std::shared_ptr<QMTrack> track; ///< null: all of them
        std::function<Segment(const SoundContents &)> segment;
    };

    void exportTrack();
    void saveSelectionAs();
    void splitAccordingToMarkers();
    void exportToLibrary();

    /// Lets the user choose a file. Its format is remembered under that key.
    void askWhere(const QString &title, const QString &addition, const QString &formatKey, const Part &part);
    MayCutOff mayCutOff();
    void write(const Part &part, const QString &path, const SaveChoice &choice);
    void split(const QString &folder, const SaveChoice &choice);
};
