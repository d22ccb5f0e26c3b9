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
    bool mayBegin(const QByteArray &bytes);
    void noteBitrate();

    const std::unique_ptr<mpg123_handle_struct, Delete> _decoder;
    int64_t _untilFrame = 0; ///< bytes that may still come before the first frame; 0 before the first data
    double _rate = 0;        ///< 0 before the first frame
    std::optional<int> _bitrate; ///< of all frames so far; 0 if they differ
};
