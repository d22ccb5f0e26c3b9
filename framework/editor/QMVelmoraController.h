#pragma once

#include <QColor>
#include <QString>
#include <cstdint>
#include <memory>

class QAction;
class QMPlayer;
class QMSound;
class QMStreamer;
class QMTrack;

namespace platform {
class CommandTarget;
}

/// The functions of the editor that the framework and the plug-ins need. Main thread only.
class QMEditor {
public:
    virtual ~QMEditor() = default;

    /// Return the current track of the front document, and the player for it, or null if there is none.
    virtual std::shared_ptr<QMTrack> frontTrack() const = 0;
    virtual std::shared_ptr<QMPlayer> frontPlayer() const = 0;

    /// Adds an entry to the menu position with this four-character code, such as "newe" for effects. An entry
    /// without a command is for a submenu.
    virtual QAction *createMenuItem(uint32_t place, const QString &title, const QString &command,
                                    platform::CommandTarget *target) = 0;
};

/// The objects that the whole application shares.
class QMVelmoraController {
public:
    static QMVelmoraController &sharedInstance();

    /// Called by the editor before it loads any feature, and with null before it is destroyed.
    void setEditor(QMEditor *editor) { _editor = editor; }
    std::shared_ptr<QMTrack> frontTrack() const { return _editor ? _editor->frontTrack() : nullptr; }
    std::shared_ptr<QMSound> frontSound() const;
    std::shared_ptr<QMPlayer> frontPlayer() const { return _editor ? _editor->frontPlayer() : nullptr; }
    QAction *createMenuItem(uint32_t place, const QString &title, const QString &command = {},
                            platform::CommandTarget *target = nullptr) {
        return _editor->createMenuItem(place, title, command, target);
    }

    /// Return and set the streamer of the document that plays or played last, or null if there is none. Main
    /// thread only.
    std::shared_ptr<QMStreamer> currentStreamer() const { return _currentStreamer; }
    void setCurrentStreamer(const std::shared_ptr<QMStreamer> &streamer);
    /// The notice that is posted when the streamer changes, with the new one as its object.
    static constexpr const char *StreamerChanged = "QMVelmoraController-currentStreamer";

    /// Returns a colour of the user defaults. In the dark appearance, the key with "-Dark" appended is
    /// preferred if it exists.
    static QColor colorForKey(const QString &key);

private:
    QMEditor *_editor = nullptr;
    std::shared_ptr<QMStreamer> _currentStreamer;
};
