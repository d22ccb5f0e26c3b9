/*
 * Stacks a track's bar over its waveform, and places the effects panel over the waveform's right
 * end by hand, outside the layout. Changes of the settings, the effects button and the least
 * height all lead to fold(), which reads the three anew and sets what is visible and how high the
 * view may be. The panel is made when it is first opened and only hidden after that.
 */
#include "app/window/QMTrackView.h"

#include "app/document/QMSoundDocument.h"
#include "app/document/TrackPanel.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/TrackBar.h"
#include "framework/controls/QMResizeView.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/system/UserDefaults.h"

#include <QEvent>
#include <QLineEdit>
#include <QToolButton>
#include <QVBoxLayout>

static constexpr int LeastPanel = 110; ///< the height of three effects

QMTrackView::QMTrackView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent) :
    QWidget(parent),
    _document(document),
    _track(track),
    _bar(new TrackBar(track, document)),
    _soundView(new QMDocumentSoundView(track, document)) {
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(_bar);
    column->addWidget(_soundView, 1);

    _bar->setFocusProxy(_soundView);

    const auto showCurrent = [this, &document] { _bar->setActive(document.currentTrack() == _track); };
    connect(&document, &QMSoundDocument::currentTrackChanged, this, showCurrent);
    showCurrent();
    connect(&_bar->settings(), &TrackSettings::changed, this, &QMTrackView::fold);
    connect(&_bar->settings(), &TrackSettings::changed, this, &QMTrackView::announce);
    // A track without a name is announced by the placeholder of its name field, so the label is
    // also renewed when tracks are added, moved or removed.
    for (const auto signal : {&QMSoundDocument::trackAdded, &QMSoundDocument::trackMoved})
        connect(&document, signal, this, &QMTrackView::announce);
    connect(&document, &QMSoundDocument::trackRemoved, this, &QMTrackView::announce);
    announce();
    connect(_bar->effectsButton(), &QToolButton::toggled, this, &QMTrackView::showPanel);
    platform::UserDefaults::standard().observe(this, "QMMinSizeView", &QMTrackView::leastHeightChanged);
    fold();
}

/// Tells screen readers which track this is.
void QMTrackView::announce() {
    const QString name = textView()->text().isEmpty() ? textView()->placeholderText() : textView()->text();
    _bar->setAccessibleName(name);
    _soundView->setAccessibleName(tr("Waveform of %1").arg(name));
}

// The panel

/// Shows or hides the panel. As it is beside the waveform, a collapsed track has to be opened.
void QMTrackView::showPanel(bool shown) {
    // Has to come before fold(), which can only show a panel that exists.
    if (shown && !_panel)
        makePanel();
    if (shown && !_bar->settings().value("collapsed").toBool())
        _track->metadata()->setValue("collapsed", true); // in files, true means that the track is open
    // Called here as well because hiding the panel, or showing it on an open track, changes no
    // setting.
    fold();
    if (shown && _bar->effectsButton()->hasFocus()) // it only has the focus when it was pressed with a key
        _panel->setFocus(Qt::TabFocusReason);
}

void QMTrackView::makePanel() {
    _panel = new QWidget(this);
    _panel->setAutoFillBackground(true);
    // placePanel() takes the width from the panel itself, so it must be set before that call.
    _panel->resize(int(platform::UserDefaults::standard().integer("QMEffectsViewSize")), 0);
    auto *handle = new QMResizeView(_panel);
    // Goes through the button, so that its checked state, which fold() reads, agrees with the
    // panel.
    connect(handle, &QMResizeView::hidePanel, _bar->effectsButton(),
            [this] { _bar->effectsButton()->click(); });
    auto *row = new QHBoxLayout(_panel);
    row->setContentsMargins({});
    row->setSpacing(0);
    row->addWidget(handle);
    QWidget *content = makeTrackPanel(_track, _document);
    content->setContentsMargins(0, 0, 4, 4);
    row->addWidget(content, 1);
    _panel->setFocusProxy(content);
    placePanel();
    _panel->installEventFilter(this);
}

// The ToParent events follow the panel's own state even while the window is hidden, just as
// isHidden() does in covered(). Returning false lets the panel handle its events as usual.
bool QMTrackView::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::ShowToParent ||
        event->type() == QEvent::HideToParent)
        Q_EMIT coveredChanged();
    return false;
}

int QMTrackView::covered() const { return _panel && !_panel->isHidden() ? _panel->width() : 0; }

void QMTrackView::placePanel() {
    if (!_panel)
        return;
    const int panelWidth = std::min(_panel->width(), width());
    _panel->setGeometry(width() - panelWidth, TrackBar::Height, panelWidth, height() - TrackBar::Height);
}

QLineEdit *QMTrackView::textView() const { return _bar->nameField(); }

void QMTrackView::fold() {
    const bool isExpanded = _bar->settings().value("collapsed").toBool();
    const bool hasPanel = _bar->effectsButton()->isChecked();
    const int least = int(platform::UserDefaults::standard().integer("QMMinSizeView"));
    _soundView->setVisible(isExpanded);
    if (_panel)
        _panel->setVisible(isExpanded && hasPanel);
    // With a bar of 24 points and a QMMinSizeView of 60, an open track needs max(60, 44) = 60
    // without the panel and max(60, 134) = 134 with it. A collapsed track gets the same least and
    // greatest height, which leaves the layout no choice.
    const int needed = TrackBar::Height + (hasPanel ? LeastPanel : 20);
    setMinimumHeight(isExpanded ? std::max(least, needed) : TrackBar::Height);
    setMaximumHeight(isExpanded ? QWIDGETSIZE_MAX : TrackBar::Height);
}

#include "moc_QMTrackView.cpp"
