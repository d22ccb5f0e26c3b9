#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"

class QMAudioConverter;

/// The base of effects, which change samples in place. If the formats of the effect and its source differ, a
/// converter is inserted between them.
class QMAudioTransformer : public QMBasicAudioTransformer {
public:
    explicit QMAudioTransformer(const std::shared_ptr<QMAudioSource> &source = nullptr) :
        QMBasicAudioTransformer(source) {}

    void setSource(const std::shared_ptr<QMAudioSource> &source) override;
    bool setFormat(const platform::StreamDescription &format) override;

    /// The converter's frames count as frames of the effect's format, whatever their rate is.
    void setConverter(const std::shared_ptr<QMAudioConverter> &converter);
    std::shared_ptr<QMAudioConverter> converter() const { return _converter; }

    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;

    /// Changes the frames in the buffers. Setting frames to 0 ends the sound.
    virtual void transformData(const platform::AudioBuffers &buffers, int64_t &frames) = 0;

protected:
    QMAudioSource &input() const override;

private:
    /// Stops the input while it is being changed.
    template <class Change> void changeInput(const Change &change);
    std::shared_ptr<QMAudioConverter> converterIfNeeded() const;

    std::shared_ptr<QMAudioConverter> _converter;
    bool _running = false;
};
