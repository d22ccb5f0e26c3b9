#pragma once

#include "framework/base/CStream.h"

/// A stream in memory, which grows as it is written.
class CIOHandle : public CStream {
public:
    explicit CIOHandle(const QByteArray &bytes = {}) : _bytes(bytes) {}

    const QByteArray &GetDatas() const { return _bytes; }
    qint64 GetStreamLength() const override { return _bytes.size(); }

private:
    qint64 Read(qint64 position, void *data, qint64 length) override;
    void Write(qint64 position, const void *data, qint64 length) override;

    QByteArray _bytes;
};
