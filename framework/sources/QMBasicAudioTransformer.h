#pragma once

#include "framework/sources/QMEffectSource.h"

/// A source that changes what another one delivers. Whatever it has no answer of its own for, it asks that
/// one.
class QMBasicAudioTransformer : public QMEffectSource {
public:
    explicit QMBasicAudioTransformer(const std::shared_ptr<QMAudioSource> &source = nullptr);

    /// Never null: where none was set it is one that has nothing to deliver.
    std::shared_ptr<QMAudioSource> source() const { return _source; }
    /// From now on frames come like those of the source.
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
    /// What is pulled here.
    virtual QMAudioSource &input() const { return *_source; }

    platform::StreamDescription _format;

private:
    std::shared_ptr<QMAudioSource> _source;
};
