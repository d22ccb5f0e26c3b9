#include "app/window/TrackBar.h"

#include "app/display/Looks.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/TrackPanel.h"
#include "app/window/DraggedTrack.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/FocusFrame.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QDrag>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStyleOptionToolButton>
#include <QStylePainter>
#include <QToolButton>

static constexpr int WidestName = 480; // points

static const QStringList keys = {"name", "volume", "mute", "type", "collapsed"};

TrackSettings::TrackSettings(const std::shared_ptr<QMTrack> &track, QObject *parent) :
    platform::Settings(parent), _track(track) {
    for (const QString &key : keys)
        QMUndoableMutableDictionary::observe(this, key, track->metadata(), &TrackSettings::follow);
}

void TrackSettings::follow(const platform::Notice &notice) {
    Q_EMIT changed(QMUndoableMutableDictionary::keyOf(notice));
}

QVariant TrackSettings::value(const QString &key) const {
    const QVariant value = _track->metadata()->value(key);
    // In files, "collapsed" is false for a collapsed track.
    return key == "collapsed" && !value.isValid() ? true : value;
}

void TrackSettings::setValue(const QString &key, const QVariant &value) {
    if (key == "name")
        _track->setName(value.toString().trimmed());
    else
        _track->metadata()->setValue(key, value);
}

/// Shows an arrow, which points down while its track is open.
class FoldButton : public QToolButton {
protected:
    void paintEvent(QPaintEvent *) override {
        QStylePainter painter(this);
        QStyleOptionToolButton option;
        initStyleOption(&option);
        option.rect = QRect(0, 0, 12, 12);
        option.rect.moveCenter(rect().center());
        painter.drawPrimitive(isChecked() ? QStyle::PE_IndicatorArrowDown : QStyle::PE_IndicatorArrowRight,
                              option);
        platform::paintFocusFrame(painter, *this, rect());
    }
};

/// Is red while it is checked, however the desktop's style draws checked buttons.
class MuteButton : public QToolButton {
protected:
    void paintEvent(QPaintEvent *event) override {
        if (!isChecked())
            return QToolButton::paintEvent(event);
        QStylePainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(QColor("#8e1b1b"), 1));
        painter.setBrush(QColor("#c62828"));
        painter.drawRoundedRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), 2, 2);
        painter.setPen(Qt::white);
        painter.drawText(rect(), Qt::AlignCenter, text());
        platform::paintFocusFrame(painter, *this, rect());
    }
};

static QToolButton *prepared(QToolButton *button, const char *key, const QString &name) {
    button->setCheckable(true);
    button->setAutoRaise(true);
    button->setProperty("settingsKey", key);
    button->setToolTip(name);
    button->setAccessibleName(name);
    return button;
}

static QString effectsTitle(size_t count) {
    return count == 0 ? TrackBar::tr("Effects") : TrackBar::tr("Effects %1").arg(count);
}

TrackBar::TrackBar(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent) :
    QFrame(parent),
    _track(track),
    _document(document),
    _settings(new TrackSettings(track, this)),
    _name(new QLineEdit),
    _effects(new QToolButton),
    _location(new QComboBox) {
    setFixedHeight(Height);
    setFocusPolicy(Qt::ClickFocus);

    QToolButton *fold = prepared(new FoldButton, "collapsed", tr("Show Waveform"));

    _name->setProperty("settingsKey", "name");
    _name->setToolTip(tr("Double-click to change the name"));
    _name->setFocusPolicy(Qt::TabFocus);
    _name->setFrame(false);
    _name->setMaximumWidth(WidestName);
    showTyping(false);
    QFont bold = _name->font();
    bold.setWeight(QFont::DemiBold);
    _name->setFont(bold);

    _effects->setCheckable(true);
    _effects->setToolTip(tr("Effects that the track is heard through"));
    if (!makeTrackPanel)
        _effects->hide();
    _effects->setText(effectsTitle(9));
    _effects->setMinimumWidth(_effects->sizeHint().width());
    countEffects();

    auto *volume = new QMDisplaySlider;
    volume->setProperty("settingsKey", "volume");
    volume->setProperty("divisor", 100);
    volume->setProperty("showsBelow", true);
    volume->setRange(0, 100);
    volume->setFixedWidth(110);
    volume->setToolTip(tr("Volume"));
    volume->setAccessibleName(tr("Volume"));
    volume->setDisplay(gainText);

    QToolButton *mute = prepared(new MuteButton, "mute", tr("Mute"));
    mute->setAutoRaise(false);
    mute->setText(tr("M", "on the button that mutes a track"));

    _location->setProperty("settingsKey", "type");
    _location->setFrame(false);
    _location->setToolTip(tr("Playback Channel"));
    _location->setAccessibleName(tr("Playback Channel"));
    _location->setFocusPolicy(Qt::StrongFocus); // not by the wheel
    listLocations();

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(6, 1, 8, 2);
    row->setSpacing(6);
    row->addWidget(fold);
    row->addWidget(_name, 1);
    row->addStretch(1);
    row->addWidget(_location); // as wide as its longest entry, so that the controls of all tracks are aligned
    row->addWidget(_effects);
    row->addWidget(mute);
    row->addWidget(volume);
    for (QWidget *control : std::initializer_list<QWidget *>{fold, _name, _location, _effects, mute, volume})
        control->installEventFilter(this);
    new platform::Binder(this, _settings);
    platform::Notifications::observe(this, QMSound::Changed, track->sound(), &TrackBar::soundChanged);
    platform::Notifications::observe(this, QMTrack::EffectsChanged, track, &TrackBar::effectsChanged);

    for (const auto signal : {&QMSoundDocument::trackAdded, &QMSoundDocument::trackMoved})
        connect(&document, signal, this, &TrackBar::showNumber);
    connect(&document, &QMSoundDocument::trackRemoved, this, &TrackBar::showNumber);
    showNumber();
}

/// Shows the track's number as long as it has no name.
void TrackBar::showNumber() {
    const auto number = _document.indexOf(_track) + 1;
    _name->setPlaceholderText(tr("Track %1").arg(number));
    _name->setAccessibleName(tr("Name of track %1").arg(number));
}

void TrackBar::countEffects() { _effects->setText(effectsTitle(_track->effects().size())); }

/// Updates the locations, which change when a track becomes mono or stereo.
void TrackBar::listLocations() {
    const QStringList locations = _track->locations();
    if (_location->count() == locations.size())
        return;
    _location->clear();
    _location->addItems(locations);
    _location->setCurrentIndex(_track->type());
}

void TrackBar::setActive(bool active) {
    _active = active;
    update();
}

void TrackBar::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    QColor ground = palette().color(QPalette::Button);
    painter.fillRect(rect(), ground);
    if (_active) {
        QColor accent = palette().color(QPalette::Highlight);
        painter.fillRect(0, 0, 3, height(), accent);
        accent.setAlphaF(0.14F);
        painter.fillRect(rect(), accent);
    }
    const QColor line = faintText(*this, 0.15F);
    painter.fillRect(0, 0, width(), 1, line);
    painter.fillRect(0, height() - 1, width(), 1, line);
}

void TrackBar::changeEvent(QEvent *event) {
    QFrame::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        showTyping(_name->hasFocus());
}

/// Makes the name look like a text field while it has the focus.
void TrackBar::showTyping(bool types) {
    QPalette colours;
    colours.setColor(QPalette::PlaceholderText, faintText(*this, 0.75F));
    if (!types)
        colours.setColor(QPalette::Base, Qt::transparent);
    _name->setPalette(colours);
    _name->setCursor(types ? Qt::IBeamCursor : Qt::ArrowCursor);
}

/// Makes the name behave like a label until the user types in it: clicks and drags go to the bar, which
/// selects and moves the track.
bool TrackBar::filterName(QEvent *event) {
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        showTyping(event->type() == QEvent::FocusIn);
    const bool isMouse = dynamic_cast<QMouseEvent *>(event) || event->type() == QEvent::ContextMenu;
    if (!isMouse || _name->hasFocus())
        return false;
    if (event->type() == QEvent::MouseButtonDblClick) {
        _name->setFocus();
        _name->selectAll();
    }
    event->setAccepted(event->type() == QEvent::MouseButtonDblClick);
    return true;
}

/// Makes this track the current one when a control is used, so that commands work on it, too.
///
/// The space bar starts playback whichever control was clicked last, except while a name is typed. The wheel
/// scrolls, also when a control gets below the pointer.
bool TrackBar::eventFilter(QObject *control, QEvent *event) {
    if (control == _name && filterName(event))
        return true;
    if (event->type() == QEvent::Wheel) {
        event->ignore();
        return true;
    }
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::FocusIn)
        _document.setCurrentTrack(_track);
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease)
        return false;
    if (control == _name || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Space)
        return false;
    event->ignore();
    return true;
}

void TrackBar::mousePressEvent(QMouseEvent *event) {
    _pressed = event->position().toPoint();
    _document.setCurrentTrack(_track);
}

void TrackBar::mouseMoveEvent(QMouseEvent *event) {
    if (!_pressed || !(event->buttons() & Qt::LeftButton))
        return;
    const QPoint start = *_pressed;
    if ((event->position().toPoint() - start).manhattanLength() < QApplication::startDragDistance())
        return;
    _pressed.reset(); // the release that ends the drag isn't sent to this widget
    auto *drag = new QDrag(this);
    drag->setMimeData(mimeForTrack(*_track));
    drag->setPixmap(grab());
    drag->setHotSpot(start);
    drag->exec(Qt::MoveAction | Qt::CopyAction, Qt::MoveAction);
}
