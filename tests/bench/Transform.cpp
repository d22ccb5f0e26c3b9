#include "framework/dsp/QMFFT.h"
#include "tests/bench/Bench.h"

extern "C" {
#include <libavutil/mem.h>
#include <libavutil/tx.h>
}

static constexpr int LogSize = 12, Times = 100'000;

static void transform() {
    QMFFT transform(LogSize);
    const std::vector<float> samples(size_t(transform.size()), 0.5F);
    std::vector<std::complex<float>> bins(size_t(transform.bins()));
    for (int i = 0; i < Times; i++)
        transform.fft(samples.data(), bins.data());
}

static void transformAlone() {
    AVTXContext *context = nullptr;
    av_tx_fn run = nullptr;
    const float scale = 1;
    if (av_tx_init(&context, &run, AV_TX_FLOAT_RDFT, 0, 1 << LogSize, &scale, 0) < 0)
        qFatal("libavutil has no transform");
    void *samples = av_calloc(1 << LogSize, sizeof(float)), *bins = av_calloc(2 << LogSize, sizeof(float));
    for (int i = 0; i < Times; i++)
        run(context, bins, samples, sizeof(float));
    av_free(samples);
    av_free(bins);
    av_tx_uninit(&context);
}

void benchTransform() {
    compare("100,000 spectra of 4096 samples", transform, {{"libavutil", {}, transformAlone}});
}
