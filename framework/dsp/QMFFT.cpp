#include "framework/dsp/QMFFT.h"

#include <algorithm>
#include <new>

extern "C" {
#include <libavutil/mem.h>
#include <libavutil/tx.h>
}

using Bin = std::complex<float>;

namespace {

/// One direction of the transform. The library needs memory with the alignment of the processor's vectors.
class Direction {
public:
    Direction(int size, bool inverse) {
        const float scale = 1;
        if (av_tx_init(&_context, &_run, AV_TX_FLOAT_RDFT, inverse, size, &scale, 0) < 0)
            throw std::bad_alloc();
    }
    ~Direction() { av_tx_uninit(&_context); }
    Direction(const Direction &) = delete;
    Direction &operator=(const Direction &) = delete;

    void run(void *out, void *in, size_t stride) const { _run(_context, out, in, ptrdiff_t(stride)); }

private:
    AVTXContext *_context = nullptr;
    av_tx_fn _run = nullptr;
};

template <class T> struct Aligned {
    explicit Aligned(int count) : data(static_cast<T *>(av_calloc(size_t(count), sizeof(T)))) {
        if (!data)
            throw std::bad_alloc();
    }
    ~Aligned() { av_free(data); }
    Aligned(const Aligned &) = delete;
    Aligned &operator=(const Aligned &) = delete;

    T *const data;
};

} // namespace

struct QMFFT::Transform {
    explicit Transform(int size) :
        size(size), forwards(size, false), backwards(size, true), samples(size), bins(size / 2 + 1) {}

    const int size;
    const Direction forwards, backwards;
    const Aligned<float> samples;
    const Aligned<Bin> bins;
};

QMFFT::QMFFT(int logSize) :
    _transform(std::make_unique<Transform>(1 << std::clamp(logSize, LeastLogSize, MostLogSize))) {}

QMFFT::~QMFFT() = default;

int QMFFT::size() const { return _transform->size; }

int QMFFT::bins() const { return _transform->size / 2 + 1; }

void QMFFT::fft(const float *samples, Bin *bins) {
    const Transform &transform = *_transform;
    std::copy_n(samples, size(), transform.samples.data);
    transform.forwards.run(transform.bins.data, transform.samples.data, sizeof(float));
    std::copy_n(transform.bins.data, size() / 2 + 1, bins);
    bins[size() / 2].imag(0); // the library doesn't set this value
}

void QMFFT::ifft(const Bin *bins, float *samples) {
    const Transform &transform = *_transform;
    // Copied, because the library overwrites its input.
    std::copy_n(bins, this->bins(), transform.bins.data);
    transform.backwards.run(transform.samples.data, transform.bins.data, sizeof(Bin));
    const float scale = 1 / float(size());
    std::transform(transform.samples.data, transform.samples.data + size(), samples,
                   [scale](float sample) { return sample * scale; });
}
