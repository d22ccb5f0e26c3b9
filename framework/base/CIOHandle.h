#pragma once

#include "framework/base/CStream.h"

/// A stream in memory, which grows as it is written.
class CIOHandle : public CStream {
public:
    explicit CIOHandle(const QByteArray &bytes = {}) : _bytes(bytes) {}

    const QByteArray &GetDatas() const { return _bytes; }
    int64_t GetStreamLength() const override { return _bytes.size(); }

private:
    int64_t Read(int64_t position, void *data, int64_t length) override;
    void Write(int64_t position, const void *data, int64_t length) override;

    QByteArray _bytes;
};
