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

/// What the framework and the plug-ins want of the editor. The main thread's.
class QMEditor {
public:
    virtual ~QMEditor() = default;

    /// Of the document in front: the current track, and what plays it. Null where there is none.
    virtual std::shared_ptr<QMTrack> frontTrack() const = 0;
    virtual std::shared_ptr<QMPlayer> frontPlayer() const = 0;

    /// Adds an entry to the place in the menus that has this four-character code, as "newe" for effects. An
    /// entry without a command is for a submenu.
    virtual QAction *createMenuItem(uint32_t place, const QString &title, const QString &command,
                                    platform::CommandTarget *target) = 0;
};

/// What the whole application shares.
class QMVelmoraController {
public:
    static QMVelmoraController &sharedInstance();

    /// The editor registers before it loads any feature, and takes itself back (null) before it goes.
    void setEditor(QMEditor *editor) { _editor = editor; }
    std::shared_ptr<QMTrack> frontTrack() const { return _editor ? _editor->frontTrack() : nullptr; }
    std::shared_ptr<QMSound> frontSound() const;
    std::shared_ptr<QMPlayer> frontPlayer() const { return _editor ? _editor->frontPlayer() : nullptr; }
    QAction *createMenuItem(uint32_t place, const QString &title, const QString &command = {},
                            platform::CommandTarget *target = nullptr) {
        return _editor->createMenuItem(place, title, command, target);
    }

    /// Of the document that plays, or was the last one that did. Null: there is none. The main thread's.
    std::shared_ptr<QMStreamer> currentStreamer() const { return _currentStreamer; }
    void setCurrentStreamer(const std::shared_ptr<QMStreamer> &streamer);
    /// The notice of a change, posted for the new one.
    static constexpr const char *StreamerChanged = "QMVelmoraController-currentStreamer";

    /// A colour of the user defaults, in the dark appearance the one under the key and "-Dark" if there is
    /// one.
    static QColor colorForKey(const QString &key);

private:
    QMEditor *_editor = nullptr;
    std::shared_ptr<QMStreamer> _currentStreamer;
};
