#include "app/markers/QMMarkerViewController.h"

#include "app/markers/MarkerEditing.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Refusal.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>

// The size of the name's field, in points:
static constexpr int Narrowest = 170;
static constexpr int Widest = 220;
static constexpr int MostLines = 8;

/// A text field that wraps its text. Return and Tab are left to the popover.
class NameField : public QPlainTextEdit {
    QSize sizeHint() const override { return minimumSize(); }
    void keyPressEvent(QKeyEvent *event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            event->ignore();
        else
            QPlainTextEdit::keyPressEvent(event);
    }
};

QMMarkerViewController::QMMarkerViewController(const QMMarker &marker, const QMTimeBase &timeBase,
                                               const Action &action, QWidget *parent) :
    QFrame(parent, Qt::Popup),
    _timeBase(timeBase),
    _action(action),
    _name(new NameField),
    _location(new QLineEdit),
    _color(new QComboBox) {
    setAttribute(Qt::WA_DeleteOnClose);
    setFrameStyle(int(QFrame::StyledPanel) | QFrame::Raised);
    new QVBoxLayout(this);
    addFields();
    addButtons();
    setMarker(marker);
}

void QMMarkerViewController::addFields() {
    _name->setAccessibleName(tr("Name"));
    _name->setTabChangesFocus(true);
    _name->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    _location->setAccessibleName(tr("Position"));
    _color->setAccessibleName(tr("Color"));
    addMarkerColors(_color);
    layout()->addWidget(_name);
    layout()->addWidget(_location);
    connect(_name, &QPlainTextEdit::textChanged, this, &QMMarkerViewController::fitToName);
}

void QMMarkerViewController::addButtons() {
    auto *row = new QHBoxLayout;
    row->addWidget(_color, 1);
    static_cast<QBoxLayout *>(layout())->addLayout(row);
    const auto addSmall = [&](const QString &title, const auto &does) {
        auto *button = new QToolButton;
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::TabFocus);
        button->setToolTip(title);
        button->setAccessibleName(title);
        connect(button, &QToolButton::clicked, this, does);
        row->addWidget(button);
        return button;
    };
    const auto addStep = [&](const QString &title, Qt::ArrowType arrow, Qt::Key key, Command direction) {
        const QKeySequence keys(Qt::ALT | key);
        const auto step = [this, direction] { this->step(direction); };
        addSmall(title + " (" + keys.toString(QKeySequence::NativeText) + ')', step)->setArrowType(arrow);
        connect(new QShortcut(keys, this), &QShortcut::activated, this, step);
    };
    addStep(tr("Previous Marker"), Qt::LeftArrow, Qt::Key_Left, Command::Previous);
    addStep(tr("Next Marker"), Qt::RightArrow, Qt::Key_Right, Command::Next);
    addSmall(tr("Delete Marker"), [this] {
        closeWith(Command::Delete);
    })->setIcon(platform::tintedIcon(":/icons/trash.svg"));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setDefault(true);
    // Makes Return press Cancel if that has the focus.
    buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(true);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] { closeWith(Command::Confirm); });
    connect(buttons, &QDialogButtonBox::rejected, this, [this] { closeWith(Command::Cancel); });
    layout()->addWidget(buttons);
}

void QMMarkerViewController::setMarker(const QMMarker &marker) {
    _marker = marker;
    _name->setPlainText(marker.name);
    _name->selectAll();
    _name->document()->setModified(false);
    _shownLocation = QMSoundUnitManager::stringForLength(marker.position, _timeBase.rate, _timeBase.tempo);
    _location->setText(_shownLocation);
    _color->setCurrentIndex(marker.colorIndex);
}

/// Returns the edited position, or nullopt if the text can't be understood.
std::optional<int64_t> QMMarkerViewController::position() const {
    return _location->text() == _shownLocation
               ? _marker.position
               : QMSoundUnitManager::lengthForString(_location->text(), _timeBase.rate, _timeBase.tempo);
}

/// Returns whether the position can be understood. If not, tells the user.
bool QMMarkerViewController::canBeRead() {
    if (!position())
        platform::Refusal::show(_location, QMSoundUnitManager::typingHelp());
    return position().has_value();
}

/// Returns the marker with the values of the fields that were edited. The others may be rounded.
QMMarker QMMarkerViewController::edited() const {
    QMMarker marker = _marker;
    if (_name->document()->isModified())
        marker.name = _name->toPlainText();
    marker.position = std::max<int64_t>(0, position().value_or(marker.position));
    if (_color->currentIndex() >= 0)
        marker.colorIndex = _color->currentIndex();
    return marker;
}

void QMMarkerViewController::fitToName() {
    const QFontMetrics metrics(_name->font());
    const int around = 2 * (_name->frameWidth() + int(_name->document()->documentMargin()));
    const QString text = _name->toPlainText();
    const int natural = metrics.size(0, text).width() + around + 1; // one more for the cursor
    const int width = std::clamp(natural, Narrowest, Widest);
    const int height = metrics.boundingRect(0, 0, width - around, 0, Qt::TextWordWrap, text).height();
    const int most = MostLines * metrics.lineSpacing();
    _name->setVerticalScrollBarPolicy(height > most ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
    _name->setMinimumWidth(width);
    _name->setFixedHeight(std::clamp(height, metrics.lineSpacing(), most) + around);
    if (isVisible())
        moveBeside(_place);
}

/// Places the popover above the marker, so that the sound below remains visible.
void QMMarkerViewController::moveBeside(const QRect &place) {
    adjustSize();
    const QRect screen = parentWidget()->screen()->availableGeometry();
    const int x = std::clamp(place.left(), screen.left(), std::max(screen.left(), screen.right() - width()));
    const int above = place.top() - height();
    move(x, above >= screen.top() ? above : place.bottom() + 1);
}

void QMMarkerViewController::showAt(const QRect &place) {
    _place = place;
    moveBeside(place);
    show();
    _name->setFocus();
}

void QMMarkerViewController::step(Command direction) {
    if (!canBeRead())
        return;
    const QMMarker marker = edited();
    _action(_marker, marker, Command::Confirm);
    setMarker(marker); // there may be no other marker, and the popover stays at this one
    _action(marker, marker, direction);
}

void QMMarkerViewController::closeWith(Command command) {
    if (command == Command::Confirm && !canBeRead())
        return;
    _command = command;
    close();
}

void QMMarkerViewController::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Escape)
        closeWith(Command::Cancel);
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        closeWith(Command::Confirm);
    else
        QFrame::keyPressEvent(event);
}

void QMMarkerViewController::closeEvent(QCloseEvent *event) {
    QFrame::closeEvent(event);
    const QMMarker marker = edited();
    if (const Action action = std::exchange(_action, {})) {
        action(_marker, marker, _command);
        action(_marker, marker, Command::Closed);
    }
}
