#pragma once

#include "framework/formats/QMStreamDecoder.h"

struct mpg123_handle_struct;

/// Streams of MPEG audio, such as MP3. They may begin in the middle of a frame.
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
    bool mayBegin(const QByteArray &bytes);
    void noteBitrate();

    const std::unique_ptr<mpg123_handle_struct, Delete> _decoder;
    int64_t _untilFrame = 0;     ///< bytes that may still come before the first one; 0: nothing came
    double _rate = 0;            ///< 0: no frame came yet
    std::optional<int> _bitrate; ///< of all frames up to now; 0: they differ
};
