#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"

#include <QCoreApplication>

/// Mixes several tracks into one sound, or renders one track with its envelopes and effects.
class QMMixdownCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMMixdownCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void mergeTrack();
    void flatten();
    void flattenToNew();
    void flattenTrack();
    void applyEnvelope();
    void clearEnvelope();

    QMSoundDocument::Tracks tracksToMerge() const;
    /// Returns the document that has the mix now.
    using Use = std::function<QMSoundDocument *(const std::shared_ptr<QMTrack> &)>;
    void bounceDocument(const Use &use);
};
