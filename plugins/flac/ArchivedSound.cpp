#include "plugins/flac/ArchivedSound.h"

#include <QtEndian>
#include <algorithm>
#include <bit>

namespace {

struct Sound {
    uint32_t rate, channels, bits;
    int64_t frames;
    uint32_t speakers;

    uint32_t bytesPerSample() const { return (bits + 7) / 8; }
    int64_t bytes() const { return frames * channels * bytesPerSample(); }
};

Sound soundOf(const QByteArray &streamInfo, uint32_t speakers) {
    constexpr qsizetype FormAt = 10;
    if (streamInfo.size() < FormAt + 8)
        return {};
    const auto form = qFromBigEndian<quint64>(streamInfo.constData() + FormAt);
    return {uint32_t(form >> 44), uint32_t(form >> 41 & 7) + 1, uint32_t(form >> 36 & 31) + 1,
            int64_t(form & 0xF'FFFF'FFFF), speakers};
}

/// Writes numbers into a block. Fields that a damaged block lacks are left out.
class Fields {
public:
    Fields(QByteArray &block, bool isLittleEndian) : _block(block), _isLittleEndian(isLittleEndian) {}

    template <class Number> void set(qsizetype place, Number number) {
        if (place + qsizetype(sizeof number) > _block.size())
            return;
        if (_isLittleEndian)
            qToLittleEndian(number, _block.data() + place);
        else
            qToBigEndian(number, _block.data() + place);
    }

private:
    QByteArray &_block;
    const bool _isLittleEndian;
};

void setWaveFormat(Fields fields, qsizetype start, const Sound &sound) {
    const uint32_t frameBytes = sound.channels * sound.bytesPerSample();
    fields.set(start + 2, quint16(sound.channels));
    fields.set(start + 4, quint32(sound.rate));
    fields.set(start + 8, quint32(sound.rate * frameBytes));
    fields.set(start + 12, quint16(frameBytes));
    fields.set(start + 14, quint16(sound.bytesPerSample() * 8));
    fields.set(start + 18, quint16(sound.bits)); // this and the speakers only exist in the extensible format
    if (sound.speakers)
        fields.set(start + 20, quint32(sound.speakers));
}

void setAiffFormat(Fields fields, qsizetype start, const Sound &sound) {
    fields.set(start, quint16(sound.channels));
    fields.set(start + 2, quint32(sound.frames));
    fields.set(start + 6, quint16(sound.bits));
    // The rate has an exponent and a fraction that begins with its highest bit.
    const int zeros = std::countl_zero(quint64(sound.rate));
    fields.set(start + 8, quint16(16383 + 63 - zeros));
    fields.set(start + 10, quint64(sound.rate) << zeros);
}

} // namespace

QVariantList applicationsWithSound(QVariantList applications, const QByteArray &streamInfo,
                                   uint32_t speakers) {
    const Sound sound = soundOf(streamInfo, speakers);
    if (sound.frames == 0) // the length is unknown
        return applications;
    constexpr qsizetype ProgramBytes = 4, HeaderBytes = 8, Content = ProgramBytes + HeaderBytes;
    int64_t length = sound.bytes() + sound.bytes() % 2 - HeaderBytes;
    bool isLong = false; // the length of a long WAV file is in a chunk of its own
    for (const QVariant &application : applications) {
        const QByteArray block = application.toByteArray();
        isLong |= block.startsWith("riffRF64");
        if (block.startsWith("riff") || block.startsWith("aiff"))
            length += block.size() - ProgramBytes;
    }
    for (QVariant &application : applications) {
        QByteArray block = application.toByteArray();
        const QByteArray name = block.left(ProgramBytes + 4);
        Fields fields(block, name.startsWith("riff"));
        if (name == "riffRIFF" || name == "aiffFORM") {
            fields.set(ProgramBytes + 4, quint32(length));
        } else if (name == "riffds64") {
            fields.set(Content, quint64(length));
            fields.set(Content + 8, quint64(sound.bytes()));
            fields.set(Content + 16, quint64(sound.frames));
        } else if (name == "rifffmt ") {
            setWaveFormat(fields, Content, sound);
        } else if (name == "aiffCOMM") {
            setAiffFormat(fields, Content, sound);
        } else if (name == "riffdata" && !isLong) {
            fields.set(ProgramBytes + 4, quint32(sound.bytes()));
        } else if (name == "aiffSSND") {
            fields.set(ProgramBytes + 4, quint32(sound.bytes() + HeaderBytes));
        }
        application = block;
    }
    return applications;
}
