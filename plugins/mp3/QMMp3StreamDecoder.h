#pragma once

#include "framework/formats/QMStreamDecoder.h"

struct mpg123_handle_struct;

/// Decodes streams of MPEG audio, such as MP3. They may begin in the middle of a frame.
class QMMp3StreamDecoder : public QMStreamDecoder {
public:
    static QMStreamDecoderManager::Answer canDecodeStream(const QMStreamDecoderManager::Beginning &beginning);

    QMMp3StreamDecoder();
    platform::Result<> feedData(const QByteArray &bytes, Listener &listener) override;
    QString format() const override { return "Mp3"; }
    int bitrate() const override { return _bitrate.value_or(0); }

private:
    struct Delete {
        void operator()(mpg123_handle_struct *decoder) const;
    };
    platform::Result<> decode(const QByteArray &bytes, Listener &listener);
    void noteBitrate();

    const std::unique_ptr<mpg123_handle_struct, Delete> _decoder;
    bool _hasBegun = false;      ///< the first frames have been found
    QByteArray _beginning;       ///< bytes in which they are still looked for
    std::optional<int64_t> _tag; ///< the bytes of the leading tag that are still to come
    int64_t _withoutFrames = 0;  ///< the number of bytes behind it that contain no frames
    double _rate = 0;            ///< 0 before the first frame
    std::optional<int> _bitrate; ///< of all frames so far; 0 if they differ
};
