#pragma once

#include "app/analysis/SonogramParameters.h"
#include "app/document/QMPlaybackController.h"
#include "app/shell/Document.h"

class QMSonogramController;
class QMSound;
class QMSoundDocument;

/// A sonogram in a window of its own. It keeps and can play the sound as it was when the sonogram was made.
/// As long as that sound hasn't changed in its document, a click in the sonogram leads there.
///
/// Sonograms are saved in a format of their own. Their visible part can be exported as a picture.
class QMSonogramDocument : public Document {
    Q_OBJECT
public:
    /// Makes a sonogram of the current track's selection, or of the whole track without a selection.
    static void makeSonogramFromDocument(QMSoundDocument &document);
    /// Opens a file, which is read in the background. Returns null if it isn't a sonogram.
    static std::shared_ptr<Document> openFile(const QString &path);
    QMSonogramDocument();

    const std::shared_ptr<QMSound> &sound() const { return _sound; }
    QMPlaybackController &playback() { return _playback; }
    std::shared_ptr<QMPlayer> player() const override;
    void togglePause();

    SonogramParameters &parameters() { return _parameters; }

    /// Sets the insertion point at this position in the original sound, and shows it there.
    void showInSource(int64_t position);

    void close() override;
    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    QWidget *makeWindow() override;
    QList<FileKind> fileKinds(SaveKind kind) const override;
    void saveWhereChosen(SaveKind kind, const Answer &saved) override;
    Writing prepareToWrite(const QString &path, SaveKind kind) override;

private:
    void openWithSound(const std::shared_ptr<QMSound> &sound);
    void begin(const struct SonogramFile &file);
    void linkTo(const std::shared_ptr<QMSoundDocument> &document, const std::shared_ptr<QMSound> &sound,
                int64_t offset);
    void soundChanged(const platform::Notice & = {});
    QMSonogramController *controller() const;

    void playSound();
    void stopSound();
    void fastForward() { _playback.fastForward(); }
    void fastRewind() { _playback.fastRewind(); }

    std::shared_ptr<QMSound> _sound;
    QMPlaybackController _playback;
    SonogramParameters _parameters;

    // The origin of the sound, as long as the sound is unchanged there:
    std::weak_ptr<QMSoundDocument> _originalDocument;
    std::shared_ptr<QMSound> _originalSound;
    int64_t _originalOffset = 0; ///< in frames
};
