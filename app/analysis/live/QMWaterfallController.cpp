#include "app/analysis/live/QMWaterfallController.h"

#include "app/analysis/SonogramPlot.h"
#include "app/analysis/SonogramSettingsSheet.h"
#include "app/analysis/live/LiveInput.h"
#include "app/analysis/live/QMRealTimeCapture.h"
#include "app/analysis/live/QMWaterfallView.h"
#include "app/display/QMScrollView.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/desktop/TabKey.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QHBoxLayout>
#include <QLabel>

using platform::UserDefaults;

static constexpr auto SpeedKey = "QMWaterfallSpeed";

QVariant WaterfallParameters::value(const QString &key) const {
    if (key == "speed")
        return int(std::clamp<int64_t>(UserDefaults::standard().integer(SpeedKey), 1, 100));
    return SonogramParameters::value(key);
}

void WaterfallParameters::setValue(const QString &key, const QVariant &value) {
    if (key != "speed")
        return SonogramParameters::setValue(key, value);
    UserDefaults::standard().setValue(SpeedKey, value);
    Q_EMIT changed(key);
}

QMWaterfallController::QMWaterfallController() :
    _colorTools(_parameters),
    _toolBar(new ArrangedToolBar(
        "QMWaterfallToolbar",
        {"QMIntensitySettings", "QMColorPalette", ArrangedToolBar::FlexibleSpace, "QMSpecturmSettings"},
        {_colorTools.colorScale(),
         _colorTools.palettes(),
         {"QMSpecturmSettings", tr("Settings"), tr("Settings"), "settings", "settings:"}})),
    _view(new QMWaterfallView),
    _plot(new SonogramPlot(_view)),
    _input(new LiveInput) {
    setWindowTitle(tr("Waterfall"));
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    addToolBar(_toolBar);
    buildViews();
    connect(_input, &LiveInput::advanced, _view, &QMWaterfallView::advance);
    connect(_input, &LiveInput::restarted, _view, &QMWaterfallView::restart);
    connect(&_parameters, &platform::Settings::changed, this, &QMWaterfallController::showLook);
    platform::keepFocusFromMouse(*this);
    platform::useSpace(*this, [this] { _input->toggleHold(); });
    showLook();
    resize(QSize(1000, 690).boundedTo(platform::largestSize(*this)));
    platform::rememberFrame(this, "QMWaterfallWindowFrame");
}

/// Deletes the toolbar first, because it uses the colour tools until it is deleted.
QMWaterfallController::~QMWaterfallController() { delete _toolBar; }

void QMWaterfallController::buildViews() {
    auto *scrollView = new QMScrollView;
    scrollView->setWidget(_plot);
    auto *edge = new QHBoxLayout;
    edge->setContentsMargins(10, 2, 10, 8);
    edge->addWidget(_input);
    auto *problem = new QLabel;
    problem->setTextFormat(Qt::PlainText);
    problem->setWordWrap(true);
    connect(_input, &LiveInput::problemChanged, problem, &QLabel::setText);
    edge->addWidget(problem, 1);
    edge->addWidget(_plot->makeReadOut());
    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    column->setContentsMargins({});
    column->addWidget(scrollView, 1);
    column->addLayout(edge);
}

void QMWaterfallController::showWindow() {
    show();
    raise();
    activateWindow();
}

bool QMWaterfallController::focusNextPrevChild(bool next) { return platform::moveFocusAsRead(*this, next); }

void QMWaterfallController::showLook() {
    const SonogramLook look = _parameters.look();
    _plot->setLook(look);
    for (QWidget *widget : {static_cast<QWidget *>(_plot), static_cast<QWidget *>(_view)})
        widget->setMaximumHeight(QWIDGETSIZE_MAX); // lets the view fill the window
    _view->setLook(look, _parameters.value("speed").toInt());
}

const platform::CommandTable &QMWaterfallController::commands() const {
    using Self = QMWaterfallController;
    static const auto table = platform::CommandTable()
                                  .add("settings:", &Self::askForSettings)
                                  .add("runToolbarCustomizationPalette:", &Self::arrangeToolBar)
                                  .add("goFullScreen:", &Self::goFullScreen);
    return table;
}

bool QMWaterfallController::validate(platform::CommandItem &item) {
    if (item.command == "goFullScreen:")
        item.checked = isFullScreen();
    return true;
}

void QMWaterfallController::askForSettings() {
    (new SonogramSettingsSheet(_parameters, QMRealTimeCapture::Rate, _view->width()))
        ->runModalWithParent(this);
}

#include "moc_QMWaterfallController.cpp"
