#pragma once

#include "platform/base/Result.h"

#include <QUrl>
#include <functional>
#include <memory>
#include <span>
#include <vector>

/// Makes sound of a stream while it arrives. One thread's.
class QMStreamDecoder {
public:
    virtual ~QMStreamDecoder() = default;

    /// Hears what is in a stream, in its order.
    class Listener {
    public:
        virtual ~Listener() = default;
        /// Stereo, interleaved. The rate may change on the way.
        virtual void takeSound(std::span<const float> samples, double rate) = 0;
        /// What comes next has a title, which may be empty.
        virtual void takeTitle(const QString &title) = 0;
    };
    /// Decodes what has come by now. Damaged parts are left out; after a failure nothing more can be decoded:
    /// it may be a stream of another kind.
    virtual platform::Result<> feedData(const QByteArray &bytes, Listener &listener) = 0;

    virtual QString format() const = 0; ///< for the user: "Mp3"
    virtual int bitrate() const = 0;    ///< in kbit/s; 0: it varies, or isn't known
};

/// The kinds of streams that can be heard. Codec bundles add theirs when they are loaded; any thread may ask.
class QMStreamDecoderManager {
public:
    static QMStreamDecoderManager &sharedInstance();

    /// How a stream begins.
    struct Beginning {
        QByteArray bytes;
        QUrl url;
        QByteArray type;      ///< that the server tells, in small letters, such as "audio/mpeg"; may be empty
        bool isWhole = false; ///< nothing more will come

        bool hasExtension(const QString &extension) const;
    };
    enum Answer {
        No,
        NeedsMore,
        Perhaps, ///< it tries what nobody else knows
        Yes
    };
    struct Kind {
        std::function<Answer(const Beginning &beginning)> canDecode;
        std::function<std::unique_ptr<QMStreamDecoder>()> make;
    };
    void registerDecoder(const Kind &kind) { _kinds.push_back(kind); }

    /// Null: that can't be told before more has come. Ask again when there is twice as much.
    platform::Result<std::unique_ptr<QMStreamDecoder>> decoderForStream(const Beginning &beginning) const;
    /// For the user, of a stream that nobody can decode after all.
    static platform::Error unknownStream(const QByteArray &type);

private:
    std::vector<Kind> _kinds;
};
