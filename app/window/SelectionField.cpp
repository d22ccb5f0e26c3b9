#include "app/window/SelectionField.h"

#include "app/document/QMSoundDocument.h"
#include "app/window/CurrentTrackCommands.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/desktop/Refusal.h"
#include "platform/system/UserDefaults.h"

#include <QKeyEvent>
#include <utility>

static QString titleOf(SelectionField::Part part) {
    return part == SelectionField::Start ? SelectionField::tr("Selection start")
           : part == SelectionField::End ? SelectionField::tr("Selection end")
                                         : SelectionField::tr("Selection length");
}

SelectionField::SelectionField(QMSoundDocument &document, Part part) : _document(document), _part(part) {
    setAccessibleName(titleOf(part));
    setToolTip(titleOf(part));
    setAlignment(Qt::AlignRight);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    for (const auto signal : {&QMSoundDocument::selectionChanged, &QMSoundDocument::currentTrackChanged,
                              &QMSoundDocument::changed})
        connect(&document, signal, this, &SelectionField::follow);
    for (const char *key : {"QMDisplayFormat", "QMDisplayUnit"})
        platform::UserDefaults::standard().observe(this, key, &SelectionField::unitChanged);
    connect(this, &QLineEdit::editingFinished, this, &SelectionField::enter);
    follow();
}

/// Has room for ten hours, so that nothing moves while the user selects.
QSize SelectionField::sizeHint() const {
    const int text = fontMetrics().horizontalAdvance("000'00''000");
    return {text + 2 * fontMetrics().horizontalAdvance('0'), QLineEdit::sizeHint().height()};
}

void SelectionField::follow() {
    const auto track = _document.currentTrack();
    setEnabled(track != nullptr);
    if (!track || (hasFocus() && isModified()))
        return;
    const QMSoundSelection selection = track->sound()->safeSelection();
    const int64_t frames = _part == Start ? selection.start()
                           : _part == End ? selection.end()
                                          : selection.length();
    // The user may be about to replace the whole text.
    const bool isAllSelected = hasSelectedText() && selectedText() == text();
    setText(QMSoundUnitManager::stringForLength(frames, _document.rate(), double(_document.beats())));
    if (isAllSelected)
        selectAll();
}

void SelectionField::enter() {
    const auto track = _document.currentTrack();
    if (!track || !isModified())
        return;
    const auto frames =
        QMSoundUnitManager::lengthForString(text(), _document.rate(), double(_document.beats()));
    if (!frames)
        return platform::Refusal::show(this, QMSoundUnitManager::typingHelp());
    setModified(false);
    const QMSoundSelection before = track->sound()->selection();
    QMSoundSelection selection = before;
    if (before.isEmpty())
        selection.setMask(QMSoundSelection::AllChannels);
    if (_part == Start)
        selection.setStart(*frames - track->offset());
    else if (_part == End)
        selection.setEnd(*frames - track->offset());
    else
        selection.setLength(*frames);
    // A selection that begins in an earlier clip also gets a new end, which the user types next.
    if (_part == Start && selection.start() < track->content().clipStart(before.center()))
        selection.setEnd(selection.start());
    selectInClip(_document, *track, selection, before);
    Q_EMIT _document.selectionWanted();
    follow(); // shows the value in its usual form
}

void SelectionField::focusInEvent(QFocusEvent *event) {
    QLineEdit::focusInEvent(event);
    _isEntered = event->reason() == Qt::MouseFocusReason;
}

/// Selects the whole text after the click that gave the focus, as after Tab, so that typing replaces it. A
/// hand moves the mouse a little while it clicks, which may select a digit.
void SelectionField::mouseReleaseEvent(QMouseEvent *event) {
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(_isEntered, false) && selectedText().size() < 2)
        selectAll();
}

void SelectionField::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Escape) {
        setModified(false);
        follow();
    }
    QLineEdit::keyPressEvent(event); // passes this key on to the window
    if (isModified())                // text that can't be read stays, so that the user can correct it
        event->accept();
}

#include "moc_SelectionField.cpp"
