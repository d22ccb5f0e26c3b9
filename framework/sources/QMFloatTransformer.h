#pragma once

#include "framework/sources/QMAudioTransformer.h"

/// The base of effects that work on floats, with a buffer for each channel. They get them whatever their
/// source delivers, at its rate and with its channels.
class QMFloatTransformer : public QMAudioTransformer {
public:
    void setSource(const std::shared_ptr<QMAudioSource> &source) override {
        QMAudioTransformer::setSource(source);
        setFormat(format());
    }
    /// No: it had to be another one.
    bool setFormat(const platform::StreamDescription &format) override {
        const auto native = format.isEmpty()
                                ? format
                                : platform::StreamDescription::native(format.rate, int(format.channels));
        return QMAudioTransformer::setFormat(native) && format == native;
    }
};
