#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"

#include <QCoreApplication>

struct QMTrackPiece;

/// Copies or cuts the selection, to the clipboard or to a new document, and pastes.
class QMClipboardCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMClipboardCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void copy();
    void cut();
    void copyToNew();
    void cutToNew();
    void paste();
    void pasteToNew();
    void pasteOver();

    using Use = std::function<void(const QMTrack &, const QMTrackPiece &)>;
    void take(const QString &taskName, const Use &use, bool cuts = false);
    void openAsDocument(const QMTrackPiece &piece) const;
    void addAsTrack(const QMTrackPiece &piece, int64_t position) const;
};
