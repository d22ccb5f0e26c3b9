#include "app/analysis/SpectrumPlot.h"

#include "app/analysis/QMFrequencyScaleView.h"
#include "app/analysis/QMSpectrumView.h"
#include "app/display/Looks.h"
#include "app/display/QMGenericScaleView.h"

#include <QGridLayout>

SpectrumPlot::SpectrumPlot(const Spectrum &spectrum) : _frequencies(new QMFrequencyScaleView) {
    auto *levels = new QMGenericScaleView;
    levels->setFixedWidth(QFontMetrics(labelFont(*this)).horizontalAdvance("-100 dB") + 14);
    _view = new QMSpectrumView(spectrum, *_frequencies, *levels);
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setSpacing(0);
    grid->addWidget(_frequencies, 0, 1);
    grid->addWidget(levels, 1, 0);
    grid->addWidget(_view, 1, 1);
    grid->setRowStretch(1, 1);
    grid->setColumnStretch(1, 1);
}
