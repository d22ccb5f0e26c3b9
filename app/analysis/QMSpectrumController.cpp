#include "app/analysis/QMSpectrumController.h"

#include "app/analysis/QMFrequencyScaleView.h"
#include "app/analysis/QMSpectrumDocument.h"
#include "app/analysis/QMSpectrumView.h"
#include "app/analysis/SpectrumPlot.h"
#include "app/display/ArrangedToolBar.h"
#include "app/display/Paper.h"
#include "app/display/QMFixedWidthTextField.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/OwnViews.h"
#include "platform/desktop/WindowFrames.h"

#include <QCursor>
#include <QHBoxLayout>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>
#include <cmath>

using platform::CommandTable;

static constexpr double ClosestZoom = 0.5; ///< in bins per point

QMSpectrumController::QMSpectrumController(const std::shared_ptr<QMSpectrumDocument> &document) :
    _document(document), _plot(new SpectrumPlot(document->spectrum())) {
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    setWindowTitle(document->windowTitle());
    _toolBar = new ArrangedToolBar(
        "QMSpectrumDocumentToolbar",
        {"QMSpectrumDisplay", ArrangedToolBar::FlexibleSpace, "QMSpectrumPrint", "QMSpecturmSettings"},
        {{.identifier = "QMSpectrumDisplay",
          .title = tr("Current Frequency"),
          .add = [this](ArrangedToolBar &bar) { bar.addWidget(makeReadOut()); }},
         {"QMSpectrumPrint", tr("Print"), tr("Print"), "print", "printDocument:"},
         {"QMSpecturmSettings", tr("Settings"), tr("Settings"), "settings", "settings:"},
         {"QMZoomIn", tr("Zoom In"), tr("Zooms into the spectrum display"), "zoom-in", "zoomIn:"},
         {"QMZoomOut", tr("Zoom Out"), tr("Zooms out from the spectrum display"), "zoom-out", "zoomOut:"}});
    addToolBar(_toolBar);

    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(_plot, 1);
    column->addWidget(scroller());
    addView(_plot->view());
    addView(_plot->frequencies());
    setLength(double(document->spectrum().bins.size()));
    connect(_plot->view(), &QMSpectrumView::resized, this, &QMScrollableController::setViewWidth);
    connect(_plot->view(), &QMSpectrumView::scrollWanted, this, &QMScrollableController::scrollBy);
    setMinimumSize(480, 260);
    resize(QSize(900, 480).boundedTo(platform::largestSize(*this)));
    _plot->view()->setFocus();
}

/// Deletes the views first, because they call the window when they are deleted.
QMSpectrumController::~QMSpectrumController() { delete takeCentralWidget(); }

QWidget *QMSpectrumController::makeReadOut() {
    auto *tone = new QMFixedWidthTextField(tr("%1 Hz / %2 dB").arg("000000.0", "-000.0") + "  ", 1.3);
    auto *note = new QMFixedWidthTextField(tr("%1 (%2 Hz)").arg("A♯00", "00000.0"), 1.3);
    const auto show = [=, this](const QString &readOut, const QString &nearest) {
        tone->setText(readOut);
        tone->setAccessibleName(tr("Frequency and level: %1").arg(readOut));
        note->setText(nearest);
        note->setAccessibleName(tr("Nearest note: %1").arg(nearest));
        platform::describe(_plot->view(), readOut);
    };
    connect(_plot->view(), &QMSpectrumView::pointed, tone, show);
    show("--", "--");
    auto *both = new QWidget;
    both->setToolTip(tr("Shows the frequency under the pointer"));
    auto *row = new QHBoxLayout(both);
    row->setContentsMargins(8, 0, 8, 0);
    row->addWidget(tone);
    row->addWidget(note);
    return both;
}

double QMSpectrumController::levelFor(double zoom) const {
    const double whole = length() / std::max(1, _plot->view()->width());
    return std::clamp(zoom, std::min(ClosestZoom, whole), whole);
}

/// Returns the frequency under the pointer, or else the middle of the window.
double QMSpectrumController::anchor() const {
    const QWidget *view = _plot->view();
    return view->underMouse() ? anchorAt(view->mapFromGlobal(QCursor::pos()).x())
                              : QMScrollableController::anchor();
}

bool QMSpectrumController::wheelZooms() const {
    return platform::UserDefaults::standard().boolean("QMCanZoomNew");
}

const CommandTable &QMSpectrumController::commands() const {
    static const CommandTable table =
        CommandTable(QMScrollableController::commands())
            .add("jumpToDocument:", &QMSpectrumController::fitToView)
            .add("printDocument:", &QMSpectrumController::printDocument)
            .add("settings:", &QMSpectrumController::settings)
            .add("runToolbarCustomizationPalette:", &QMSpectrumController::arrangeToolBar);
    return table;
}

platform::CommandTarget *QMSpectrumController::nextTarget() const { return _document.get(); }

void QMSpectrumController::arrangeToolBar() { _toolBar->arrange(); }

/// Prints the visible part of the spectrum, as large as the paper allows.
void QMSpectrumController::printDocument() {
    askToPrint(this, _document->displayName(), [this](QPainter &painter, const QSizeF &page) {
        const platform::OnPaper onPaper;
        SpectrumPlot plot(_document->spectrum());
        plot.setPalette(platform::OnPaper::palette());
        plot.resize(_plot->size());
        plot.view()->setPrinting(true);
        plot.view()->setZoomLevel(zoomLevel(), leftPos());
        plot.frequencies()->setZoomLevel(zoomLevel(), leftPos());
        fitToPage(painter, page, plot.size());
        plot.render(&painter);
    });
}

namespace {

/// The settings in the user defaults, and also the range of the current scale. It has steps of 10 dB or, on
/// the linear scale, of doublings. Its text is the end of the axis, or the factor by which everything is
/// drawn higher.
class SpectrumSettings : public platform::DefaultsSettings {
public:
    using DefaultsSettings::DefaultsSettings;

    QVariant value(const QString &key) const override {
        const double range = DefaultsSettings::value(RangeKey).toDouble();
        const double gain = DefaultsSettings::value(GainKey).toDouble();
        if (key == "rangeSteps")
            return isLogarithmic() ? qRound(range / Step)
                                   : 1 + int(std::lround(std::log2(std::max(gain, 1.0))));
        if (key == "rangeText")
            return isLogarithmic() ? QMSpectrumController::tr("%1 dB").arg(qRound(-25 * (range + 2)))
                                   : QMSpectrumController::tr("× %1").arg(gain);
        return DefaultsSettings::value(key);
    }
    void setValue(const QString &key, const QVariant &value) override {
        if (key != "rangeSteps")
            DefaultsSettings::setValue(key, value);
        else if (isLogarithmic())
            DefaultsSettings::setValue(RangeKey, value.toInt() * Step);
        else
            DefaultsSettings::setValue(GainKey, std::exp2(value.toInt() - 1));
        Q_EMIT changed("rangeSteps");
        Q_EMIT changed("rangeText");
    }

private:
    bool isLogarithmic() const { return DefaultsSettings::value("QMSpectrumLogScale").toBool(); }

    static constexpr auto RangeKey = "QMSpectrumVertScale", GainKey = "QMSpectrumGain";
    static constexpr double Step = 0.4;
};

/// The sheet with the settings of the plot. Each change takes effect at once. Dark desktops have a separate
/// colour.
class SpectrumSettingsSheet : public QMGenericModalController {
public:
    SpectrumSettingsSheet() : QMGenericModalController("SpectrumSettings") {
        if (platform::Appearance::shared().isDark())
            findChild<QWidget *>("color")->setProperty("settingsKey", "QMSpectrumViewColor-Dark");
        bindTo(new SpectrumSettings(this));
    }
};

} // namespace

void QMSpectrumController::settings() { (new SpectrumSettingsSheet)->runModalWithParent(this); }

#include "moc_QMSpectrumController.cpp"
