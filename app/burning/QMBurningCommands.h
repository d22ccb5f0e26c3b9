#pragma once

#include "app/burning/DiscRecorder.h"
#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"

/// The command that writes a document to an audio CD.
class QMBurningCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMBurningCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &) override { return true; }

    /// Writes the table of contents of a disc to a file, and its sound to a WAV file with the same name. Call
    /// it on a worker.
    static platform::Result<> writeLayout(const SoundContents &contents, const QVariantMap &settings,
                                          const QString &path, QMProcessing &task);

private:
    void burn();
    void burn(const DiscRecorder &recorder, const QVariantMap &settings);
    void burn(const DiscRecorder &recorder, const DiscRecorder::Disc &disc, const QVariantMap &settings);
    void write(const DiscRecorder &recorder, const QVariantMap &settings, bool erases);
};
