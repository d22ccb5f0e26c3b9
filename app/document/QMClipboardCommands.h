#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "framework/model/QMTrackContent.h"

#include <QCoreApplication>
#include <optional>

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
    using Cleared = std::function<void(const std::shared_ptr<QMTrack> &)>;
    /// Copies the selection, and also cuts it if there is a function to call afterwards.
    void take(const QString &taskName, const Use &use, const Cleared &cleared = {});
    void openAsDocument(const QMTrackPiece &piece) const;
    void addAsTrack(const QMTrackPiece &piece, int64_t position) const;

    /// A cut to the clipboard. A piece that comes back to its place before anything else has changed leaves
    /// everything as it was, which the piece alone couldn't tell.
    struct Cut {
        std::shared_ptr<const QMTrackPiece> piece;
        std::shared_ptr<QMTrack> track;
        std::optional<QMTrackContent> content; ///< of the track before the cut
        QMMarkerList::Markers markers;         ///< before the cut
        QMSoundSelection place;                ///< the selection after the cut
        qint64 state = 0;                      ///< of the undo manager after the cut
    };
    bool comesBack(const std::shared_ptr<const QMTrackPiece> &piece, const std::shared_ptr<QMTrack> &track,
                   const QMSoundSelection &place) const;
    platform::Result<> putBack(const QMSoundSelection &place, QMProcessing &task) const;
    std::shared_ptr<const Cut> _cut; ///< the last one
};
