#pragma once

#include "app/analysis/SonogramParameters.h"
#include "app/document/QMPlaybackController.h"
#include "app/shell/Document.h"

class QMSonogramController;
class QMSound;
class QMSoundDocument;

/// A sonogram in a window of its own. It holds the sound as it was when it was made, which it can play. As
/// long as that doesn't change in its own document, a click leads there.
///
/// It is saved in files of its own, and exported as a picture of what is seen.
class QMSonogramDocument : public Document {
    Q_OBJECT
public:
    /// Of what is selected in the current track, or of all.
    static void makeSonogramFromDocument(QMSoundDocument &document);
    /// Reads in the background. Null: it is no sonogram's file.
    static std::shared_ptr<Document> openFile(const QString &path);
    QMSonogramDocument();

    const std::shared_ptr<QMSound> &sound() const { return _sound; }
    QMPlaybackController &playback() { return _playback; }
    std::shared_ptr<QMPlayer> player() const override;
    void togglePause();

    SonogramParameters &parameters() { return _parameters; }

    /// Selects a moment where the sound comes from, and brings that into view.
    void showInSource(int64_t position);

    void close() override;
    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    QWidget *makeWindow() override;
    QList<FileKind> fileKinds(SaveKind kind) const override;
    void saveWhereChosen(SaveKind kind, const Answer &saved) override;
    Writing writing(const QString &path, SaveKind kind) override;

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

    // Where the sound comes from, as long as it is the same there.
    std::weak_ptr<QMSoundDocument> _originalDocument;
    std::shared_ptr<QMSound> _originalSound;
    int64_t _originalOffset = 0; ///< frames
};
