#pragma once

#include "framework/formats/QMStreamDecoder.h"

#include <ogg/ogg.h>

/// Decodes streams of Ogg Vorbis. Stations begin a new part with each title, possibly with another rate.
class QMOggStreamDecoder : public QMStreamDecoder {
public:
    static QMStreamDecoderManager::Answer canDecodeStream(const QMStreamDecoderManager::Beginning &beginning);

    QMOggStreamDecoder();
    ~QMOggStreamDecoder() override;
    platform::Result<> feedData(const QByteArray &bytes, Listener &listener) override;
    QString format() const override { return "Ogg"; }
    int bitrate() const override;

private:
    class Part;
    ogg_sync_state _sync;
    std::unique_ptr<Part> _part; ///< null before the first part
};
