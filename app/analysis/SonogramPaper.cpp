#include "app/analysis/SonogramPaper.h"

#include "app/analysis/QMSonogramView.h"
#include "app/analysis/SonogramPlot.h"
#include "app/display/QMScaleView.h"
#include "app/display/QMSoundView.h"
#include "framework/model/QMSound.h"
#include "framework/services/QMProcessing.h"
#include "platform/desktop/Appearance.h"

#include <QGridLayout>
#include <QPainter>
#include <cmath>

static constexpr int TimeHeight = 26, WaveHeight = 48; ///< in points

SonogramPaper::SonogramPaper(const QMSoundData &data, const SonogramLook &look, double step, double left,
                             int width) :
    _data(data),
    _look(look),
    _step(step),
    _left(left),
    _size(SonogramPlot::Margin + width, TimeHeight + WaveHeight + look.analysis.rows) {}

bool SonogramPaper::collect(QMProcessing &task) {
    std::vector<int64_t> wanted;
    for (int64_t i = 0, first = int64_t(std::floor(_left / _step)); i <= _size.width() + 1; ++i)
        wanted.push_back(first + i);
    std::atomic<bool> cancelled = false;
    std::mutex mutex;
    makeColumns({_data, _look.analysis, _step}, wanted, false, cancelled,
                [&](int64_t index, SonogramColumn &&column) {
                    const std::lock_guard lock(mutex);
                    _columns.insert_or_assign(index, std::move(column));
                    cancelled = task.progressTask(double(_columns.size()) / double(wanted.size()));
                });
    return !cancelled;
}

void SonogramPaper::paint(QPainter &painter, double pixelsPerPoint) const {
    const platform::OnPaper onPaper;
    QWidget paper;
    paper.setPalette(platform::OnPaper::palette());
    auto *time = new QMScaleView;
    time->setFixedHeight(TimeHeight);
    time->setRate(_data.quality().rate());
    time->setDisplaySelection(false);
    auto *wave = new QMSoundView;
    wave->setFixedHeight(WaveHeight);
    wave->setPatient(true);
    wave->setPixelsPerPoint(pixelsPerPoint);
    wave->setActive(false);
    wave->setCanSelect(false);
    wave->setMerged(true);
    wave->setSound(QMSound::soundWithData(_data));
    auto *plot = new SonogramPlot;
    plot->view()->setRate(_data.quality().rate());
    plot->view()->setColumns(_columns);
    plot->setLook(_look);

    auto *rows = new QGridLayout(&paper);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(time, 0, 1);
    rows->addWidget(wave, 1, 1);
    rows->addWidget(plot, 2, 0, 1, 2);
    rows->setColumnMinimumWidth(0, SonogramPlot::Margin);
    rows->setColumnStretch(1, 1);
    paper.resize(_size);
    for (QMScrollableView *view :
         {static_cast<QMScrollableView *>(time), static_cast<QMScrollableView *>(wave),
          static_cast<QMScrollableView *>(plot->view())})
        view->setZoomLevel(_step, _left);
    paper.render(&painter);
}
