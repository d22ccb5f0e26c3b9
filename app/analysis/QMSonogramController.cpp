#include "app/analysis/QMSonogramController.h"

#include "app/analysis/InBackground.h"
#include "app/analysis/PictureFiles.h"
#include "app/analysis/QMSonogramDocument.h"
#include "app/analysis/QMSonogramView.h"
#include "app/analysis/SonogramPlot.h"
#include "app/analysis/SonogramSettingsSheet.h"
#include "app/display/ArrangedToolBar.h"
#include "app/display/Paper.h"
#include "app/display/QMScaleView.h"
#include "app/display/QMScrollView.h"
#include "app/display/QMSoundView.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/model/QMSound.h"
#include "platform/desktop/TabKey.h"
#include "platform/desktop/WindowFrames.h"

#include <QClipboard>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>

using platform::CommandTable;

QMSonogramController::QMSonogramController(const std::shared_ptr<QMSonogramDocument> &document) :
    _document(document),
    _above(new QWidget),
    _scaleView(new QMScaleView),
    _soundView(new QMSoundView),
    _scrollView(new QMScrollView),
    _plot(new SonogramPlot),
    _colorTools(document->parameters()) {
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    addToolBar(_toolBar = makeToolBar());
    buildViews();
    connectViews();

    connect(document.get(), &Document::nameChanged, this, &QMSonogramController::showTitle);
    connect(&document->parameters(), &platform::Settings::changed, this, &QMSonogramController::showLook);
    showTitle();
    showLook();
    setLength(double(document->sound()->length()));
    setPlaybackController(&document->playback());
    setMinimumSize(480, 300);
    resize(QSize(1000, 690).boundedTo(platform::largestSize(*this)));
    _plot->view()->setFocus();
    platform::useSpace(*this, [this] { _document->togglePause(); });
}

/// Deletes the views first, because they use the document until they are deleted.
QMSonogramController::~QMSonogramController() {
    delete _toolBar;
    delete takeCentralWidget();
}

static QVBoxLayout *columnOf(QWidget *widget) {
    auto *column = new QVBoxLayout(widget);
    column->setContentsMargins({});
    column->setSpacing(0);
    return column;
}

/// Creates the views. Room that the rows of the sonogram don't need goes to the waveform.
void QMSonogramController::buildViews() {
    const auto &sound = _document->sound();
    QVBoxLayout *above = columnOf(_above);
    above->addWidget(_scaleView);
    above->addWidget(_soundView, 1);
    _scaleView->setRate(sound->quality().rate());
    _scaleView->setDisplaySelection(false);
    _soundView->setMinimumHeight(48);
    _soundView->setCanSelect(false);
    _soundView->setFocusPolicy(Qt::NoFocus);
    _soundView->setActive(false);
    _soundView->setMerged(true);
    _soundView->setSound(sound);
    _soundView->setShowPlay(true);
    _plot->view()->setData(sound->data());
    _scrollView->setWidget(_plot);

    setCentralWidget(new QWidget);
    QVBoxLayout *column = columnOf(centralWidget());
    column->addWidget(_above, 1);
    column->addWidget(_scrollView, 1000);
    column->addWidget(scroller());
    column->addWidget(makeEdge());
}

/// Creates the lower edge of the window.
QWidget *QMSonogramController::makeEdge() {
    auto *edge = new QWidget;
    auto *row = new QHBoxLayout(edge);
    row->setContentsMargins(10, 2, 10, 2);
    row->addWidget(_plot->makeReadOut());
    row->addStretch();
    return edge;
}

void QMSonogramController::connectViews() {
    addView(_scaleView);
    addView(_soundView);
    addView(_plot->view());
    connect(_plot->view(), &QMSonogramView::clicked, _document.get(), &QMSonogramDocument::showInSource);
    connect(_scrollView, &QMScrollView::resized, this, &QMSonogramController::fitViews);
    // Scrolls to the lower edge, where the most interesting frequencies are.
    QScrollBar *height = _scrollView->verticalScrollBar();
    connect(height, &QScrollBar::rangeChanged, height, [height](int, int end) { height->setValue(end); });
    connect(_scaleView, &QMScaleView::playHeadMoved, &_document->playback(),
            &QMPlaybackController::setPlayerPos);
    connect(this, &QMStandardSoundWindowController::playHeadMoved, this, [this](int64_t position) {
        _scaleView->setPlayHead(position);
        _soundView->setPlayHead(double(position));
    });
}

/// Aligns all views: on the left with the end of the frequencies, and on the right with the scroll bar.
void QMSonogramController::fitViews() {
    const int width = _scrollView->viewport()->width();
    _above->layout()->setContentsMargins(SonogramPlot::Margin, 0, _scrollView->width() - width, 0);
    _above->layout()->activate();
    setViewWidth(width - SonogramPlot::Margin);
}

// The toolbar

ArrangedToolBar *QMSonogramController::makeToolBar() {
    return new ArrangedToolBar(
        "QMSonogramDocumentToolbar",
        {"QMSonoPlayPause", "QMIntensitySettings", "QMColorPalette", ArrangedToolBar::FlexibleSpace,
         "QMSonoPrint", "QMSpecturmSettings"},
        {{"QMSonoPlayPause", tr("Play / Stop"), tr("Starts playback"), "play", "togglePause:",
          [this](ArrangedToolBar &bar) { bar.addPlayButton("QMSonoPlayPause", _document->playback()); }},
         _colorTools.colorScale(),
         _colorTools.palettes(),
         {"QMSonoPrint", tr("Print"), tr("Print"), "print", "printDocument:"},
         {"QMSpecturmSettings", tr("Settings"), tr("Settings"), "settings", "settings:"},
         {"QMZoomIn", tr("Zoom In"), tr("Zooms in"), "zoom-in", "zoomIn:"},
         {"QMZoomOut", tr("Zoom Out"), tr("Zooms out"), "zoom-out", "zoomOut:"}});
}

void QMSonogramController::arrangeToolBar() { _toolBar->arrange(); }

// Following the document

void QMSonogramController::showTitle() { setWindowTitle(_document->windowTitle()); }

void QMSonogramController::showLook() {
    _plot->setLook(_document->parameters().look());
    _scrollView->setMaximumHeight(_plot->height());
}

/// Limits the zoom: between one frame per point and four times the length of the sound.
double QMSonogramController::levelFor(double zoom) const {
    return std::max(1.0, std::min(zoom, 4 * length() / std::max(1, width())));
}

SonogramPaper QMSonogramController::paper() const {
    return {_document->sound()->data(), _document->parameters().look(), zoomLevel(), leftPos(),
            _plot->view()->width()};
}

QVariantMap QMSonogramController::state() const {
    return {{"zoom", zoomLevel()}, {"offset", qint64(leftPos())}, {"frame", platform::frameText(*this)}};
}

void QMSonogramController::restore(const QVariantMap &state) {
    platform::placeWindow(*this, state["frame"].toString());
    const double zoom = state["zoom"].toDouble();
    if (std::isfinite(zoom) && zoom > 0)
        scrollToZoom(double(state["offset"].toLongLong()), zoom);
}

// Commands and keys

const CommandTable &QMSonogramController::commands() const {
    using Self = QMSonogramController;
    static const CommandTable table = CommandTable(QMStandardSoundWindowController::commands())
                                          .add("jumpToSelection:", &Self::fitToView)
                                          .add("jumpToDocument:", &Self::fitToView)
                                          .add("printDocument:", &Self::printDocument)
                                          .add("copyPicture:", &Self::copyPicture)
                                          .add("settings:", &Self::askForSettings)
                                          .add("runToolbarCustomizationPalette:", &Self::arrangeToolBar);
    return table;
}

platform::CommandTarget *QMSonogramController::nextTarget() const { return _document.get(); }

void QMSonogramController::askForSettings() {
    (new SonogramSettingsSheet(_document->parameters(), _document->sound()->quality().rate()))
        ->runModalWithParent(this);
}

void QMSonogramController::withPaper(const std::function<void(const SonogramPaper &)> &use) {
    inBackground<SonogramPaper>(
        this, tr("Draw the sonogram"),
        [paper = paper()](QMProcessing &task) mutable {
            return paper.collect(task) ? std::optional(paper) : std::nullopt;
        },
        [use](QWidget *, const SonogramPaper &paper) { use(paper); });
}

void QMSonogramController::printDocument() {
    withPaper([this](const SonogramPaper &paper) {
        askToPrint(this, _document->displayName(), [paper](QPainter &painter, const QSizeF &page) {
            paper.paint(painter, fitToPage(painter, page, paper.size()));
        });
    });
}

void QMSonogramController::copyPicture() {
    withPaper([](const SonogramPaper &paper) {
        auto *picture = new QMimeData;
        picture->setData("application/pdf", pdfOf(paper));
        picture->setImageData(imageOf(paper)); // more programs accept this format
        QGuiApplication::clipboard()->setMimeData(picture);
    });
}

void QMSonogramController::keyPressEvent(QKeyEvent *event) {
    const int key = event->key();
    if (event->modifiers() & (Qt::ControlModifier | Qt::MetaModifier))
        return QMStandardSoundWindowController::keyPressEvent(event);
    if (key == Qt::Key_Plus || key == Qt::Key_Equal)
        platform::perform({.command = "zoomIn:"}, this);
    else if (key == Qt::Key_Minus)
        platform::perform({.command = "zoomOut:"}, this);
    else if (key == Qt::Key_Left)
        _document->playback().fastRewind();
    else if (key == Qt::Key_Right)
        _document->playback().fastForward();
    else if (key == Qt::Key_Home)
        scrollTo(0);
    else if (key == Qt::Key_End)
        scrollTo(length());
    else if (!recallZoom(key, event->modifiers() & Qt::AltModifier))
        QMStandardSoundWindowController::keyPressEvent(event);
}

#include "moc_QMSonogramController.cpp"
