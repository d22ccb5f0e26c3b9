#include "app/display/QMSoundView.h"

#include "app/display/Looks.h"
#include "app/display/QMViewController.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/controls/QMValueDisplayer.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrackContent.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/OwnViews.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <cmath>

using platform::Notifications;

// Sizes in points:
static constexpr double Reach = 4;     ///< the distance within which drags snap
static constexpr double Trembling = 3; ///< the distance that the mouse may move during a click

/// Returns the channels of a selection. An insertion point is always in all channels.
static uint16_t channelsOf(const QMSoundSelection &selection) {
    return selection.isEmpty() ? QMSoundSelection::AllChannels : selection.mask();
}

static QColor colour(const char *key) { return QMVelmoraController::colorForKey(key); }

static QColor grey(const QColor &colour) {
    const int light = qGray(colour.rgb());
    return {light, light, light, colour.alpha()};
}

QMSoundView::QMSoundView(QWidget *parent) :
    QMScrollableView(parent), _data(QMSoundQuality(44100, 2, 1)), _collector([this] { update(); }) {
    setAccessibleName(tr("Waveform"));
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    followColours(this,
                  {"QMBackgroundColor", "QMWaveformColor", "QMShadeColor", "QMInsertionColor",
                   "QMSelectionColor", "QMPlaybackColor", "QMSelectedTrackColor"},
                  [this] { redraw(); });
    platform::UserDefaults::standard().observe(this, "QMAverageDisplay", &QMSoundView::lookChanged);
    connect(&platform::Appearance::shared(), &platform::Appearance::changed, this, &QMSoundView::redraw);
}

QMSoundView::~QMSoundView() { endDrag(true); }

void QMSoundView::setSound(const std::shared_ptr<QMSound> &sound) {
    if (sound == _sound)
        return;
    endDrag(true);
    if (_sound) {
        Notifications::ignore(this, QMSound::Changed, _sound);
        Notifications::ignore(this, QMSound::SelectionChanged, _sound);
    }
    _sound = sound;
    if (_sound) {
        Notifications::observe(this, QMSound::Changed, _sound, &QMSoundView::dataChanged);
        Notifications::observe(this, QMSound::SelectionChanged, _sound, &QMSoundView::selectionChanged);
    }
    showData(_sound ? _sound->data() : QMSoundData(_data.quality()), _shift);
    announceSelection();
}

void QMSoundView::selectionChanged(const platform::Notice &) {
    redraw();
    announceSelection();
}

/// Describes the selection to screen readers, which read out changes of the focused view.
void QMSoundView::announceSelection() {
    const QMSoundSelection selection = _sound ? _sound->selection().shiftedBy(_shift) : QMSoundSelection();
    const QString start = timeText(selection.start());
    platform::describe(this, selection.isEmpty()
                                 ? tr("Insertion point at %1").arg(start)
                                 : tr("Selected from %1 to %2").arg(start, timeText(selection.end())));
}

void QMSoundView::soundChanged() { showData(_sound->data(), _shift); }

void QMSoundView::showData(const QMSoundData &data, int64_t shift) {
    _data = data;
    _shift = shift;
    _collector.setSound(data, shift);
    redraw();
}

void QMSoundView::redraw() {
    _picture.clear();
    update();
}

void QMSoundView::viewChanged() { update(); }

void QMSoundView::setMagnification(double factor) {
    if (factor == _magnification)
        return;
    _magnification = factor;
    redraw();
}

void QMSoundView::setPixelsPerPoint(double pixels) {
    _pixelsPerPoint = pixels;
    redraw();
}

void QMSoundView::setActive(bool active) {
    if (active == _active)
        return;
    _active = active;
    redraw();
}

void QMSoundView::setMuted(bool muted) {
    if (muted == _muted)
        return;
    _muted = muted;
    redraw();
}

std::vector<QMClip> QMSoundView::clips() const { return {{0, _data.length(), 0}}; }

// Drawing

/// Returns the columns that show a part of a range of the timeline.
static std::pair<int64_t, int64_t> columnsOf(double from, double to, double step) {
    const auto first = int64_t(std::floor(from / step));
    return {first, std::max(int64_t(std::ceil(to / step)), first + 1)};
}

QRgb QMSoundView::ground() const {
    const QRgb ground = over(palette().color(QPalette::Window).rgb(), colour("QMBackgroundColor"));
    return _active ? over(ground, colour("QMSelectedTrackColor")) : ground;
}

QColor QMSoundView::waveColour() const {
    const QColor colour = ::colour("QMWaveformColor");
    if (!_muted)
        return colour;
    QColor quiet = grey(colour);
    quiet.setAlphaF(quiet.alphaF() * 0.85F);
    return quiet;
}

/// Returns the colours of columns. In an inactive view, the selection is grey, as in lists without the focus.
std::vector<WaveColours> QMSoundView::colours(int64_t first, int64_t end, int lanes) const {
    const QRgb window = palette().color(QPalette::Window).rgb(), text = palette().color(QPalette::Text).rgb();
    const QRgb ground = this->ground();
    const QRgb shaded = over(ground, colour("QMShadeColor")), wave = over(ground, waveColour());
    const QColor vivid = colour("QMSelectionColor"), selected = _active ? vivid : grey(vivid);
    const double strength = _active ? 1 : 0.7;

    const double step = columnStep();
    const auto fill = [&](std::vector<QRgb> &colours, std::pair<int64_t, int64_t> columns, auto change) {
        for (int64_t i = std::max(columns.first, first); i < std::min(columns.second, end); i++)
            colours[size_t(i - first)] = change(colours[size_t(i - first)]);
    };
    const auto all = std::vector<QRgb>(size_t(end - first), window);
    WaveColours lane{all, all, all};
    const int64_t edge = std::lround(pixelsPerPoint());
    for (const QMClip &clip : clips()) {
        if (clip.length() == 0)
            continue;
        const auto columns = columnsOf(double(clip.start + _shift), double(clip.end + _shift), step);
        fill(lane.top, columns, [=](QRgb) { return shaded; });
        fill(lane.below, columns, [=](QRgb) { return ground; });
        fill(lane.wave, columns, [=](QRgb) { return wave; });
        // A thin edge in the colour of the background, which keeps splits visible in loud sound.
        fill(lane.wave, {columns.first, columns.first + edge},
             [=](QRgb under) { return over(under, ground, 0.6); });
        for (const int64_t place : {columns.first, std::max(columns.first, columns.second - edge)})
            for (auto *colours : {&lane.top, &lane.below})
                fill(*colours, {place, std::min(place + edge, columns.second)},
                     [=](QRgb under) { return over(under, text, 0.2); });
    }

    std::vector<WaveColours> found(static_cast<size_t>(lanes), lane);
    const QMSoundSelection selection = _sound ? _sound->selection().shiftedBy(_shift) : QMSoundSelection();
    for (int channel = 0; channel < lanes && !selection.isEmpty(); channel++)
        if (selection.channelSelected(channel))
            for (auto *colours : {&found[size_t(channel)].top, &found[size_t(channel)].below})
                fill(*colours, columnsOf(double(selection.start()), double(selection.end()), step),
                     [&](QRgb under) { return over(under, selected, strength); });
    return found;
}

void QMSoundView::paintWave(QPainter &painter, const QRegion &region) {
    const double scale = pixelsPerPoint(), step = columnStep();
    const QSize pixels(int(std::ceil(width() * scale)), int(std::ceil(height() * scale)));
    const int64_t left = std::llround(screenToPos(0) / step), right = left + pixels.width();
    const auto collect = [&](int64_t first, int64_t end) {
        const auto found = _collector.columns(step, {first - 1, end + 1}, {left - 1, right + 1});
        _isFinal = found.final;
        return _isMerged ? found.columns.merged() : found.columns;
    };
    painter.scale(1 / scale, 1 / scale);
    if (_picture.setStep(step) && isVisible()) { // the view is being zoomed
        const WaveColumns columns = collect(left, right);
        const auto colours = this->colours(left, right, columns.lanes);
        WavePicture::paint(painter, pixels.height(), columns, colours, {_magnification, scale});
    } else {
        for (const auto &[first, end] : _picture.moveTo(pixels, left)) {
            const WaveColumns columns = collect(first, end);
            _picture.draw(columns, colours(first, end, columns.lanes), {_magnification, scale}, _isFinal);
        }
        for (const QRect &exposed : region)
            _picture.paint(painter, QRectF(exposed.x() * scale, exposed.y() * scale, exposed.width() * scale,
                                           exposed.height() * scale)
                                        .toAlignedRect());
    }
    painter.resetTransform();
}

QRectF QMSoundView::lineAt(double position) const { return {columnAt(position), 0, 1, double(height())}; }

void QMSoundView::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    paintWave(painter, event->region());
    paintSamples(painter, event->rect());
    paintOver(painter, event->rect());
    paintInsertionPoint(painter);
    if (_showPlay)
        paintHaloed(painter, lineAt(_playHead), colour("QMPlaybackColor"), ground());
}

/// Returns a filled circle at the resolution of the screen.
static QPixmap dot(const QColor &colour, double size, double scale) {
    QPixmap picture(int(std::ceil(size * scale)), int(std::ceil(size * scale)));
    picture.setDevicePixelRatio(scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawEllipse(QRectF(0, 0, size, size));
    return picture;
}

/// Draws single samples as dots if there is enough room between them.
void QMSoundView::paintSamples(QPainter &painter, const QRect &exposed) const {
    if (zoomLevel() * 6 > 1 || !_isFinal)
        return;
    const auto first = int64_t(std::floor(screenToPos(exposed.left() - 3)));
    const auto end = int64_t(std::ceil(screenToPos(exposed.right() + 4))) + 1;
    const WaveColumns samples = _collector.samples(first, end);
    const double laneHeight = double(height()) / samples.lanes;
    const double size = std::min(5.0, 0.45 / zoomLevel()); // keeps the dots apart
    const QPixmap point = dot(waveColour(), size, devicePixelRatioF());
    const std::vector<QMClip> clips = this->clips();
    for (int64_t frame = first; frame < end; frame++) {
        const bool isInClip = std::any_of(clips.begin(), clips.end(), [&](const QMClip &clip) {
            return clip.start <= frame - _shift && frame - _shift < clip.end;
        });
        for (int lane = 0; isInClip && lane < samples.lanes; lane++) {
            const double value = samples.peaks[size_t((frame - first) * samples.lanes + lane)].low;
            const double y = (lane + 0.5 - std::clamp(value * _magnification, -1.0, 1.0) / 2) * laneHeight;
            painter.drawPixmap(QPointF(posToScreen(double(frame)) - size / 2, y - size / 2), point);
        }
    }
}

void QMSoundView::paintInsertionPoint(QPainter &painter) const {
    if (!_sound || !_canSelect || !_sound->selection().isEmpty())
        return;
    QColor shown = colour("QMInsertionColor");
    const QRectF line = lineAt(double(_sound->selection().start() + _shift));
    if (_active)
        return paintHaloed(painter, line, shown, ground());
    shown.setAlphaF(shown.alphaF() * 0.4F);
    painter.fillRect(line, shown);
}

QVariant QMSoundView::inputMethodQuery(Qt::InputMethodQuery query) const {
    if (query != Qt::ImCursorRectangle || !_sound)
        return QMScrollableView::inputMethodQuery(query);
    QRectF line = lineAt(double(_sound->selection().start() + _shift));
    line.moveLeft(std::clamp(line.left(), 0.0, double(width())));
    return line;
}

void QMSoundView::updatePlayHead() { update(withHalo(lineAt(_playHead)).toAlignedRect()); }

void QMSoundView::setShowPlay(bool show) {
    if (show == _showPlay)
        return;
    _showPlay = show;
    updatePlayHead();
}

void QMSoundView::setPlayHead(double position) {
    if (position == _playHead)
        return;
    if (_showPlay)
        updatePlayHead();
    _playHead = position;
    if (_showPlay)
        updatePlayHead();
}

void QMSoundView::changeEvent(QEvent *event) {
    QMScrollableView::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        redraw();
}

// Selecting

int64_t QMSoundView::frameAt(double x) const { return std::llround(screenToPos(x)); }

std::optional<int64_t> QMSoundView::catchNear(double x, const std::vector<int64_t> &catches) const {
    const auto distance = [&](int64_t place) { return std::abs(posToScreen(double(place)) - x); };
    const auto nearest = std::ranges::min_element(catches, {}, distance);
    return nearest == catches.end() || distance(*nearest) > Reach ? std::nullopt : std::optional(*nearest);
}

uint16_t QMSoundView::channelsAt(double y) const {
    const double strip = std::min(6.0, height() / 24.0);
    if (_data.quality().channels() == 2 && y < strip)
        return 1;
    if (_data.quality().channels() == 2 && y >= height() - strip)
        return 2;
    return QMSoundSelection::AllChannels;
}

std::optional<int64_t> QMSoundView::selectionEdgeAt(const QPointF &point) const {
    const QMSoundSelection selection = _sound->selection().shiftedBy(_shift);
    const int lane = int(point.y() * _data.quality().channels() / height());
    if (selection.isEmpty() || !selection.channelSelected(lane))
        return {};
    const auto distance = [&](int64_t edge) { return std::abs(posToScreen(double(edge)) - point.x()); };
    const int64_t nearest =
        distance(selection.start()) < distance(selection.end()) ? selection.start() : selection.end();
    return distance(nearest) <= Reach ? std::optional(nearest) : std::nullopt;
}

bool QMSoundView::isSelected(double x) const {
    const QMSoundSelection selection = _sound->selection().shiftedBy(_shift);
    return !selection.isEmpty() && posToScreen(double(selection.start())) - Reach <= x &&
           x <= posToScreen(double(selection.end())) + Reach;
}

void QMSoundView::select(const QMSoundSelection &wanted, const QMSoundSelection &) {
    _sound->setSelection(wanted.shiftedBy(-_shift).within(_data.length()));
}

void QMSoundView::selectClip(int64_t) { _sound->selectAll(); }

QString QMSoundView::timeText(int64_t frames) const {
    return QMSoundUnitManager::stringForLength(frames, _data.quality().rate(), 0);
}

/// Announces that the user is selecting as long as it exists.
class QMSoundView::Selecting {
public:
    explicit Selecting(const std::shared_ptr<QMSound> &sound) : _sound(sound) {
        Notifications::post(QMSound::SelectingStarted, _sound);
    }
    ~Selecting() { Notifications::post(QMSound::SelectingStopped, _sound); }
    Selecting(const Selecting &) = delete;
    Selecting &operator=(const Selecting &) = delete;

private:
    const std::shared_ptr<QMSound> _sound;
};

/// Selects from the place of the press on or, if that was on an edge of the selection, from the other edge
/// on.
class QMSoundView::SelectionDrag : public Drag {
public:
    SelectionDrag(QMSoundView &view, const QMouseEvent &event) :
        _view(view),
        _sound(view._sound),
        _selecting(view._sound),
        _pressed(event.position()),
        _before(_sound->selection()),
        _catches(view.catches()),
        _anchor(caught(event.position().x())),
        _channels(view.channelsAt(event.position().y())) {
        const QMSoundSelection old = _before.shiftedBy(view._shift);
        if (event.modifiers() & Qt::ShiftModifier) {
            const bool movesStart = std::abs(_anchor - old.start()) <= std::abs(_anchor - old.end());
            _anchor = movesStart ? old.end() : old.start();
            _channels = channelsOf(old);
            _hasMoved = true;
        } else if (const auto edge = view.selectionEdgeAt(_pressed)) {
            _fromEdge = view.posToScreen(double(*edge)) - _pressed.x();
            _anchor = *edge == old.start() ? old.end() : old.start();
            _channels = old.mask();
            return; // a click sets the insertion point here, but a drag needs the other edge
        }
        moveTo(_pressed);
    }

    void moveTo(const QPointF &point) override {
        _hasMoved = _hasMoved || std::abs(point.x() - _pressed.x()) >= Trembling;
        if (_hasMoved)
            select(_anchor, caught(point.x() + _fromEdge.value_or(0)));
        else if (!_fromEdge)
            select(_anchor, _anchor);
        showSelection(point);
    }

    void drop() override {
        if (!_hasMoved && _fromEdge)
            select(caught(_pressed.x()), caught(_pressed.x()));
    }

    void cancel() override { _sound->setSelection(_before); }

private:
    /// Returns the position at x, or one nearby to which the drag snaps. With Ctrl, it doesn't snap.
    int64_t caught(double x) const {
        const bool isFree = QGuiApplication::keyboardModifiers() & Qt::ControlModifier;
        const auto place = isFree ? std::nullopt : _view.catchNear(x, _catches);
        return place.value_or(_view.frameAt(x));
    }

    void select(int64_t from, int64_t to) {
        _view.select({from, to, from == to ? QMSoundSelection::AllChannels : _channels}, {from, from});
        _view._movesStart = to < from;
    }

    void showSelection(const QPointF &point) const {
        const QMSoundSelection selection = _sound->selection().shiftedBy(_view._shift);
        const QString start = _view.timeText(selection.start());
        _view.showValue(point, selection.isEmpty() ? start
                                                   : QStringLiteral("%1 – %2 (%3)")
                                                         .arg(start, _view.timeText(selection.end()),
                                                              _view.timeText(selection.length())));
    }

    QMSoundView &_view;
    const std::shared_ptr<QMSound> _sound;
    const Selecting _selecting;
    const QPointF _pressed;
    const QMSoundSelection _before;
    const std::vector<int64_t> _catches;
    int64_t _anchor;
    uint16_t _channels;
    std::optional<double> _fromEdge; // the distance from the pointer to the dragged edge
    bool _hasMoved = false;          // further than during a click
};

std::unique_ptr<QMSoundView::Drag> QMSoundView::startDrag(const QMouseEvent &event) {
    if (!_sound || !_canSelect)
        return nullptr;
    return std::make_unique<SelectionDrag>(*this, event);
}

void QMSoundView::showValue(const QPointF &point, const QString &text) {
    if (!_displayer)
        _displayer = new QMValueDisplayer(window(), Qt::AlignLeft);
    _displayer->setValue(text);
    _displayer->setLocation(mapTo(window(), point.toPoint() + QPoint(14, -14)));
}

void QMSoundView::endDrag(bool drop) {
    _scrollAlong.stop();
    if (_displayer)
        _displayer->release();
    _displayer = nullptr;
    // Resets the drag first, because its last function may call isDragging().
    const std::unique_ptr<Drag> ended = std::move(_drag);
    if (!ended)
        return;
    if (drop)
        ended->drop();
    else
        ended->cancel();
}

/// Sets the insertion point for a context menu, unless the click was on the selection.
void QMSoundView::selectForMenu(const QMouseEvent &event) {
    if (_drag || !_sound || !_canSelect || isSelected(event.position().x()))
        return;
    const int64_t place = frameAt(event.position().x());
    select({place, place}, {place, place});
}

/// Returns whether a press belongs to a triple click, which the system doesn't report.
bool QMSoundView::isThirdClick(const QMouseEvent &event) const {
    return event.timestamp() - _doubleClickTime < quint64(QApplication::doubleClickInterval()) &&
           (event.position() - _doubleClick).manhattanLength() < QApplication::startDragDistance();
}

void QMSoundView::mousePressEvent(QMouseEvent *event) {
    if (event->button() == Qt::RightButton)
        selectForMenu(*event);
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    endDrag(true);
    _dragPoint = event->position();
    if (isThirdClick(*event)) {
        const Selecting selecting(_sound);
        selectClip(frameAt(_dragPoint.x()));
    } else {
        _drag = startDrag(*event);
    }
}

void QMSoundView::mouseMoveEvent(QMouseEvent *event) {
    if (_drag && !(event->buttons() & Qt::LeftButton))
        endDrag(true); // the button was released without an event for this view
    if (!_drag) {
        setCursor(cursorAt(event->position(), event->modifiers()));
        return;
    }
    _dragPoint = event->position();
    _drag->moveTo(_dragPoint);
    if (_dragPoint.x() >= 0 && _dragPoint.x() < width())
        _scrollAlong.stop();
    else if (_controller && !_scrollAlong.isActive())
        _scrollAlong.start(16, this);
}

void QMSoundView::timerEvent(QTimerEvent *event) {
    if (event->timerId() != _scrollAlong.timerId())
        return QMScrollableView::timerEvent(event);
    const double beyond = _dragPoint.x() < 0 ? _dragPoint.x() : _dragPoint.x() - width() + 1;
    _controller->scrollBy(-std::clamp(beyond / 4, -60.0, 60.0));
    if (_drag)
        _drag->moveTo(_dragPoint);
}

void QMSoundView::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton)
        endDrag(true);
}

void QMSoundView::mouseDoubleClickEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton || event->modifiers() || !_sound || !_canSelect)
        return event->ignore();
    _doubleClick = event->position();
    _doubleClickTime = event->timestamp();
    const Selecting selecting(_sound);
    selectPart(frameAt(_doubleClick.x()));
}

bool QMSoundView::event(QEvent *event) {
    switch (event->type()) {
    case QEvent::Hide:
    case QEvent::UngrabMouse:
    case QEvent::WindowDeactivate:
        endDrag(true);
        break;
    case QEvent::ShortcutOverride:
        // During a drag, Escape cancels that instead of acting on the window.
        if (_drag && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            event->accept();
        break;
    default:
        break;
    }
    return QMScrollableView::event(event);
}

/// Returns an I-beam that tells which channel a press selects.
static QCursor cursorForChannel(bool first) {
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPolygonF arrow =
        first ? QPolygonF({{11, 7}, {16, 1}, {21, 7}}) : QPolygonF({{11, 25}, {16, 31}, {21, 25}});
    for (const auto &[colour, width] : {std::pair(Qt::white, 4.0), std::pair(Qt::black, 1.5)}) {
        painter.setPen(QPen(colour, width));
        painter.drawLine(QPointF(16, 7), QPointF(16, 25));
        painter.drawPolyline(arrow);
    }
    return QCursor(picture, 16, 16);
}

QCursor QMSoundView::cursorAt(const QPointF &point, Qt::KeyboardModifiers) const {
    if (!_sound || !_canSelect)
        return Qt::ArrowCursor;
    if (selectionEdgeAt(point))
        return Qt::SizeHorCursor;
    const uint16_t channels = channelsAt(point.y());
    return channels == QMSoundSelection::AllChannels ? QCursor(Qt::IBeamCursor)
                                                     : cursorForChannel(channels == 1);
}

// Keys

/// Updates the pointer's shape when modifier keys are pressed or released.
void QMSoundView::followModifiers() {
    if (!_drag && underMouse())
        setCursor(cursorAt(mapFromGlobal(QCursor::pos()), QApplication::queryKeyboardModifiers()));
}

void QMSoundView::keyPressEvent(QKeyEvent *event) {
    if (_drag && event->key() == Qt::Key_Escape)
        return endDrag(false);
    const bool isPlain = !(event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    if (_sound && _canSelect && isPlain) {
        if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
            return moveInsertionPoint(event->key() == Qt::Key_Left ? -1 : 1,
                                      event->modifiers() & Qt::ShiftModifier);
        const int64_t start = _sound->selection().start();
        if (event->key() == Qt::Key_Escape && !_sound->selection().isEmpty())
            return _sound->setSelection({start, start});
    }
    followModifiers();
    event->ignore();
}

void QMSoundView::keyReleaseEvent(QKeyEvent *event) {
    followModifiers();
    event->ignore();
}

void QMSoundView::moveInsertionPoint(int direction, bool extend) {
    const QMSoundSelection old = _sound->selection().shiftedBy(_shift);
    const int64_t distance = direction * std::max<int64_t>(1, std::llround(zoomLevel()));
    int64_t place;
    if (extend) {
        if (old.isEmpty())
            _movesStart = direction < 0;
        const int64_t anchor = _movesStart ? old.end() : old.start();
        place = std::max<int64_t>(0, (_movesStart ? old.start() : old.end()) + distance);
        _movesStart = place < anchor;
        select({anchor, place, channelsOf(old)}, {anchor, anchor});
    } else {
        const int64_t end = direction < 0 ? old.start() : old.end();
        place = old.isEmpty() ? std::max<int64_t>(0, end + distance) : end;
        select({place, place}, old);
    }
    if (_controller)
        _controller->showPosition(place, 0.5);
}

#include "moc_QMSoundView.cpp"
