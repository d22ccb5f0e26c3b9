/*
 * Edits presets in a list that is also their only store: each row keeps the whole preset as data
 * and its name as editable text. setSettings fills the rows, the buttons change them, and settings
 * reads them back in their current order, joining both parts. The form must contain the list and
 * the three buttons under the names used here.
 */
#include "framework/dialogs/QMEditPresetsController.h"

#include "platform/desktop/OrderedList.h"

#include <QPushButton>
#include <QShortcut>

/// The role under which a row stores its preset.
static constexpr int PresetRole = Qt::UserRole;

QMEditPresetsController::QMEditPresetsController(const QString &form) :
    QMGenericModalController(form), _list(findChild<platform::OrderedList *>("presets")) {
    const auto connectButton = [this](const char *name, void (QMEditPresetsController::*action)()) {
        connect(findChild<QPushButton *>(name), &QPushButton::clicked, this, action);
    };
    connectButton("rename", &QMEditPresetsController::rename);
    connectButton("duplicate", &QMEditPresetsController::duplicate);
    connectButton("remove", &QMEditPresetsController::remove);
    connect(_list, &QListWidget::itemSelectionChanged, this, &QMEditPresetsController::selectionChanged);
    // Works only while the list itself has the focus, so that Delete in the editor of a name still
    // deletes characters.
    new QShortcut(QKeySequence::Delete, _list, this, &QMEditPresetsController::remove, Qt::WidgetShortcut);
}

void QMEditPresetsController::setSettings(const QVariantList &presets) {
    _list->clear();
    for (const QVariant &preset : presets)
        add(preset.toMap());
    _list->setCurrentRow(0);
}

void QMEditPresetsController::add(const QVariantMap &preset) {
    // The constructor appends the row to the list, which then owns it.
    auto *row = new QListWidgetItem(preset["name"].toString(), _list);
    row->setFlags(row->flags() | Qt::ItemIsEditable);
    row->setData(PresetRole, preset);
}

QVariantList QMEditPresetsController::settings() const {
    QVariantList presets;
    for (int row = 0; row < _list->count(); ++row) {
        // Editing a row changes only its text, so the stored map may still have the old name. If
        // "Hall" is cleared, the preset stays "Hall".
        QVariantMap preset = _list->item(row)->data(PresetRole).toMap();
        // A preset without a name would appear in no menu.
        if (const QString name = _list->item(row)->text(); !name.isEmpty())
            preset["name"] = name;
        presets << QVariant(preset);
    }
    return presets;
}

QVariantMap QMEditPresetsController::selectedPreset() const {
    const QList<int> rows = _list->selectedRows();
    // Goes through settings, because the data of the row may lack a new name.
    return rows.size() == 1 ? settings()[rows[0]].toMap() : QVariantMap();
}

// Call this only while exactly one preset is selected, as it builds on selectedPreset and writes
// to the first selected row.
void QMEditPresetsController::setSelectedValue(const QVariantMap &value) {
    QVariantMap preset = selectedPreset();
    preset["value"] = value;
    _list->selectedItems()[0]->setData(PresetRole, preset);
}

void QMEditPresetsController::select(const QString &name) {
    // Of several presets with this name the first is selected. An unknown name leaves the
    // selection as it is.
    if (const auto rows = _list->findItems(name, Qt::MatchExactly | Qt::MatchCaseSensitive); !rows.isEmpty())
        _list->setCurrentItem(rows[0]);
}

bool QMEditPresetsController::validateDialog() {
    _list->setFocus(); // finishes the editing of a name
    return true;
}

void QMEditPresetsController::rename() {
    _list->setFocus();
    _list->editItem(_list->currentItem());
}

void QMEditPresetsController::duplicate() {
    const QList<int> rows = _list->selectedRows();
    if (rows.isEmpty())
        return;
    const QVariantList presets = settings();
    // Copies go to the end of the list, so the row numbers taken before stay valid. "Hall" becomes
    // "Hall - Copy".
    for (const int row : rows) {
        QVariantMap copy = presets[row].toMap();
        copy["name"] = copy["name"].toString() + tr(" - Copy");
        add(copy);
    }
    // Only the last copy is selected, and its name is opened for editing.
    _list->setCurrentRow(_list->count() - 1, QItemSelectionModel::ClearAndSelect);
    rename();
}

// A QListWidgetItem takes itself out of its list when it is deleted.
void QMEditPresetsController::remove() { qDeleteAll(_list->selectedItems()); }

#include "moc_QMEditPresetsController.cpp"
