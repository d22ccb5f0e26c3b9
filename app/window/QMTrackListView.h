#pragma once

#include <QWidget>
#include <memory>
#include <vector>

class QMSeparatorView;
class QMSoundDocument;
class QMTrack;
class QMTrackView;

/// Shows the tracks of a document from top to bottom. Those that aren't collapsed share the height. Tracks
/// can be dropped between them: tracks of the same document move, those of others, or with Ctrl, are copied.
class QMTrackListView : public QWidget {
public:
    explicit QMTrackListView(QMSoundDocument &document, QWidget *parent = nullptr);

    QMTrackView *addTrack(const std::shared_ptr<QMTrack> &track, int index);
    void removeTrack(const std::shared_ptr<QMTrack> &track);
    void moveTrack(const std::shared_ptr<QMTrack> &track, int index);

    const std::vector<QMTrackView *> &trackViews() const { return _views; }
    /// Null for a track of another document.
    QMTrackView *viewForTrack(const std::shared_ptr<QMTrack> &track) const;

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void arrange();
    int indexAt(double y) const;
    bool copies(const QDropEvent &event, const std::shared_ptr<QMTrack> &track) const;

    QMSoundDocument &_document;
    std::vector<QMTrackView *> _views;
    QMSeparatorView *const _separator;
};
