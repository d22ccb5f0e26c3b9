#pragma once

#include "platform/base/Result.h"

#include <QUrl>
#include <functional>
#include <memory>
#include <span>
#include <vector>

/// Decodes the sound of a stream while it arrives. Not thread-safe.
class QMStreamDecoder {
public:
    virtual ~QMStreamDecoder() = default;

    /// Gets the content of a stream in its order.
    class Listener {
    public:
        virtual ~Listener() = default;
        /// Called with interleaved stereo samples. The rate may change during the stream.
        virtual void takeSound(std::span<const float> samples, double rate) = 0;
        /// Called with the title of the sound that follows, which may be empty.
        virtual void takeTitle(const QString &title) = 0;
    };
    /// Decodes the bytes that have arrived. Damaged parts are left out. After a failure nothing more can be
    /// decoded, for example because the stream has another format.
    virtual platform::Result<> feedData(const QByteArray &bytes, Listener &listener) = 0;

    virtual QString format() const = 0; ///< returns its name for the user, such as "Mp3"
    virtual int bitrate() const = 0;    ///< returns kbit/s, or 0 if the rate varies or isn't known
};

/// The supported kinds of streams. Codec bundles add theirs when they are loaded. Thread-safe.
class QMStreamDecoderManager {
public:
    static QMStreamDecoderManager &sharedInstance();

    /// The data by which the kind of a stream is recognised.
    struct Beginning {
        QByteArray bytes;
        QUrl url;
        /// The type that the server names, in small letters, such as "audio/mpeg"; may be empty.
        QByteArray type;
        bool isWhole = false; ///< the stream contains nothing more

        bool hasExtension(const QString &extension) const;
    };
    enum Answer {
        No,
        NeedsMore,
        Perhaps, ///< the decoder tries streams that no other one recognises
        Yes
    };
    struct Kind {
        std::function<Answer(const Beginning &beginning)> canDecode;
        std::function<std::unique_ptr<QMStreamDecoder>()> make;
    };
    void registerDecoder(const Kind &kind) { _kinds.push_back(kind); }

    /// Returns null if more data is needed. Call it again when there is twice as much.
    platform::Result<std::unique_ptr<QMStreamDecoder>> decoderForStream(const Beginning &beginning) const;
    /// Returns the error for the user about a stream that turned out to be undecodable.
    static platform::Error unknownStream(const QByteArray &type);

private:
    std::vector<Kind> _kinds;
};
