#include "app/units/QMAUContainer.h"

#include "app/units/OpenUnit.h"
#include "app/units/QMAUView.h"
#include "app/units/UnitValues.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QGuiApplication>
#include <QScreen>
#include <QStyle>

static constexpr int HighestPlainView = 480;
/// The time in seconds within which a unit should tell the size of its view.
static constexpr double Patience = 2;

QMAUContainer::QMAUContainer(UnitValues &values) : _values(&values) {
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
}

QMAUContainer::~QMAUContainer() { finish(); }

void QMAUContainer::finish() {
    if (!_values)
        return;
    _values->unit().disconnect(this);
    _values->unit().hideView();
}

void QMAUContainer::load() {
    if (widget())
        return;
    const bool isPlain = platform::UserDefaults::standard().integer("QMGenericAUView") != 0;
    if (_values->unit().hasView() && !isPlain)
        showOwnView();
    else
        showPlainView();
}

void QMAUContainer::showPlainView() {
    _hasOwnView = false;
    setWidgetResizable(true);
    setWidget(new QMAUView(*_values));
    tellSize();
}

/// Shows the unit's own view, which is drawn by another process. Without these attributes, it would cover the
/// widgets around the scroll area.
void QMAUContainer::showOwnView() {
    _hasOwnView = true;
    viewport()->setAttribute(Qt::WA_DontCreateNativeAncestors);
    viewport()->setAttribute(Qt::WA_NativeWindow);
    auto *view = new QWidget;
    view->setAttribute(Qt::WA_NativeWindow);
    setWidget(view);
    connect(&_values->unit(), &OpenUnit::viewResized, this, &QMAUContainer::resizeView);
    connect(&_values->unit(), &OpenUnit::viewClosed, this, &QMAUContainer::showPlainView);
    _values->unit().showView(view->winId());
    platform::inMainAfter(Patience, [self = QPointer(this)] {
        if (self && !self->_isReady)
            self->tellSize();
    });
}

void QMAUContainer::resizeView(const QSize &pixels) {
    widget()->setFixedSize((QSizeF(pixels) / devicePixelRatioF()).toSize());
    tellSize();
}

void QMAUContainer::tellSize() {
    _isReady = true;
    updateGeometry();
    Q_EMIT resized();
}

QSize QMAUContainer::sizeHint() const {
    if (!widget())
        return {300, 200};
    const QSize wanted = _hasOwnView ? widget()->size() : widget()->sizeHint();
    const QSize room = screen()->availableSize() - QSize(80, 200); // leaves room for the rest of the window
    const int highest = _hasOwnView ? room.height() : std::min(room.height(), HighestPlainView);
    const int bar = wanted.height() > highest ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
    return {std::min(wanted.width() + bar, room.width()), std::min(wanted.height(), highest)};
}

#include "moc_QMAUContainer.cpp"
