#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"

class QMAudioConverter;

/// The base of effects: changes samples where they lie. When its format is not that of its source, a
/// converter stands between the two.
class QMAudioTransformer : public QMBasicAudioTransformer {
public:
    explicit QMAudioTransformer(const std::shared_ptr<QMAudioSource> &source = nullptr) :
        QMBasicAudioTransformer(source) {}

    void setSource(const std::shared_ptr<QMAudioSource> &source) override;
    bool setFormat(const platform::StreamDescription &format) override;

    /// Its frames count as frames of the transformer's format, whatever their rate.
    void setConverter(const std::shared_ptr<QMAudioConverter> &converter);
    std::shared_ptr<QMAudioConverter> converter() const { return _converter; }

    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;

    /// Setting frames to 0 ends what comes from here.
    virtual void transformData(const platform::AudioBuffers &buffers, int64_t &frames) = 0;

protected:
    QMAudioSource &input() const override;

private:
    /// What is pulled here is stopped while it changes.
    template <class Change> void changeInput(const Change &change);
    std::shared_ptr<QMAudioConverter> converterIfNeeded() const;

    std::shared_ptr<QMAudioConverter> _converter;
    bool _running = false;
};
