#include "app/analysis/QMSpectrumChooser.h"

#include "app/analysis/AnalysisTexts.h"

#include <QComboBox>
#include <QStandardItemModel>
#include <algorithm>
#include <bit>

/// The number of frequencies, which is half a block. Settings store this number.
static constexpr int64_t Smallest = 512, Largest = 32768;

QMSpectrumChooser::QMSpectrumChooser(double rate, int64_t length) :
    QMSettingsDialog("SpectrumDialog", "QMMakeSpectrumSettings",
                     {{"size", 4096}, {"window", 0}, {"location", int(SpectrumChoice::Start)}}) {
    fillWindows(*findChild<QComboBox *>("window"));
    auto *sizes = findChild<QComboBox *>("size");
    for (int64_t size = Smallest; size <= Largest; size *= 2) {
        sizes->addItem(resolutionText(rate, 2 * size), int(size));
        if (2 * size > length)
            static_cast<QStandardItemModel *>(sizes->model())->item(sizes->count() - 1)->setEnabled(false);
    }
}

SpectrumChoice QMSpectrumChooser::choiceIn(const QVariantMap &settings) {
    const auto size = uint64_t(std::clamp<int64_t>(settings["size"].toLongLong(), 16, Largest));
    return {.size = 2 * int64_t(std::bit_floor(size)),
            .window = WindowFunction(settings["window"].toInt()),
            .location = settings["location"].toInt()};
}
