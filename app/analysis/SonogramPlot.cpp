#include "app/analysis/SonogramPlot.h"

#include "app/analysis/QMSonogramView.h"
#include "app/display/QMFixedWidthTextField.h"
#include "app/display/QMGenericScaleView.h"
#include "platform/base/Numbers.h"

#include <QHBoxLayout>
#include <cmath>

/// Returns a short label, such as "950" or "1.5k", because there is little room.
static QString frequencyLabel(double frequency, double) {
    if (frequency >= 1000)
        return platform::shownNumber(frequency / 1000, 1) + 'k';
    const double step = frequency >= 100 ? 10 : 1;
    return QString::number(std::lround(frequency / step) * int(step));
}

SonogramPlot::SonogramPlot() : SonogramPlot(new QMSonogramView) {}

SonogramPlot::SonogramPlot(QMSonogramView *view) : _frequencies(new QMGenericScaleView), _view(view) {
    _frequencies->setFixedWidth(Margin);
    _frequencies->setLabel(frequencyLabel);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(0);
    row->addWidget(_frequencies);
    row->addWidget(_view, 1);
}

QWidget *SonogramPlot::makeReadOut() const {
    const QString widest =
        QMSonogramView::tr("Frequency: %1").arg(QMSonogramView::tr("%1 Hz").arg("000000.0") + " (A♯00)");
    auto *readOut = new QMFixedWidthTextField(widest);
    const auto show = [view = _view, readOut] { readOut->setText(view->readOut()); };
    connect(_view, &QMSonogramView::pointed, readOut, show);
    show();
    return readOut;
}

void SonogramPlot::setLook(const SonogramLook &look) {
    _view->setLook(look);
    const double highest = _view->highestFrequency();
    _frequencies->setMin(look.analysis.rowsPerTone > 0 ? _view->frequencyAt(look.analysis.rows) : 0);
    _frequencies->setMax(highest);
    _frequencies->setLogarithmic(look.analysis.rowsPerTone > 0);
    setFixedHeight(look.analysis.rows);
}
