#pragma once

#include "framework/sources/QMEffectSource.h"

/// The base of sources that change the output of another source. All functions that aren't overridden are
/// passed to that source.
class QMBasicAudioTransformer : public QMEffectSource {
public:
    explicit QMBasicAudioTransformer(const std::shared_ptr<QMAudioSource> &source = nullptr);

    /// Never returns null: if no source was set, it is one without frames.
    std::shared_ptr<QMAudioSource> source() const { return _source; }
    /// Sets the source, and takes over its format.
    virtual void setSource(const std::shared_ptr<QMAudioSource> &source);
    void readFrom(const std::shared_ptr<QMAudioSource> &source) override { setSource(source); }

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &) const override { return true; }
    bool setFormat(const platform::StreamDescription &format) override { return format == _format; }

    void start() override { input().start(); }
    void stop() override { input().stop(); }
    bool isRunning() const override { return input().isRunning(); }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        return input().retrieveData(buffers, frames);
    }
    std::optional<platform::Error> error() const override { return input().error(); }
    bool moreToCome() const override { return input().moreToCome(); }

    int64_t approximateFrames() const override { return input().approximateFrames(); }
    double approximatePos() const override { return input().approximatePos(); }
    int64_t currentPos() const override { return input().currentPos(); }
    void jumpTo(int64_t position) override { input().jumpTo(position); }
    int64_t suggestedBufferSize() const override { return input().suggestedBufferSize(); }

protected:
    /// Returns the source from which frames are pulled.
    virtual QMAudioSource &input() const { return *_source; }

    platform::StreamDescription _format;

private:
    std::shared_ptr<QMAudioSource> _source;
};
