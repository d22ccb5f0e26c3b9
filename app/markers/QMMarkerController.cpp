#include "app/markers/QMMarkerController.h"

#include "app/display/QMViewController.h"
#include "app/document/QMSoundDocument.h"
#include "app/markers/MarkerEditing.h"
#include "app/markers/MarkerTable.h"
#include "framework/controls/QMPaletteTable.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/desktop/Refresh.h"

#include <QComboBox>
#include <QHeaderView>
#include <QStyledItemDelegate>
#include <QVBoxLayout>

namespace {

/// Shows a list of colours, which is as wide as its entries.
class ColorDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override {
        auto *box = new QComboBox(parent);
        addMarkerColors(box);
        const auto end = [self = const_cast<ColorDelegate *>(this), box] {
            Q_EMIT self->commitData(box);
            Q_EMIT self->closeEditor(box);
        };
        connect(box, &QComboBox::activated, this, end);
        QMetaObject::invokeMethod(box, &QComboBox::showPopup, Qt::QueuedConnection);
        return box;
    }
    void setEditorData(QWidget *editor, const QModelIndex &index) const override {
        static_cast<QComboBox *>(editor)->setCurrentIndex(index.data(Qt::EditRole).toInt());
    }
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override {
        if (const int color = static_cast<QComboBox *>(editor)->currentIndex(); color >= 0)
            model->setData(index, color);
    }
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &) const override {
        editor->setGeometry(QRect(option.rect.topLeft(), editor->sizeHint()));
    }

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        option->state &= ~QStyle::State_HasFocus; // avoids a focus frame around an empty text
    }
};

} // namespace

QMMarkerController::QMMarkerController() :
    QMPaletteDelegate("QMMarkerController"), _markers(new MarkerTable(this)), _table(new QMPaletteTable) {
    setWindowTitle(tr("Markers"));
    resize(320, 300);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(_table);

    _table->setAccessibleName(tr("Markers"));
    _table->setModel(_markers);
    _table->setItemDelegateForColumn(MarkerTable::Color, new ColorDelegate(_table));
    _table->setAlternatingRowColors(true);
    _table->setSelectionBehavior(QTableView::SelectRows);
    _table->setEditTriggers(QTableView::DoubleClicked | QTableView::EditKeyPressed);
    QHeaderView *header = _table->horizontalHeader();
    header->setSectionResizeMode(MarkerTable::Color, QHeaderView::Fixed);
    header->resizeSection(MarkerTable::Color, 30);
    header->setSectionResizeMode(MarkerTable::Name, QHeaderView::Stretch);
    header->resizeSection(MarkerTable::Position, fontMetrics().horizontalAdvance("00' 00'' 000") + 30);

    connect(_table, &QMTableView::deleteRequested, this, &QMMarkerController::removeChosen);
    connect(_table->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &QMMarkerController::goTo);
    connect(_table->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this](const QModelIndex &now, const QModelIndex &before) {
                if (now.isValid() && !before.isValid()) // so that F2 begins with names
                    _table->selectionModel()->setCurrentIndex(now.siblingAtColumn(MarkerTable::Name),
                                                              QItemSelectionModel::NoUpdate);
            });
    connect(&platform::Refresh::shared(), &platform::Refresh::due, this, &QMMarkerController::showFront);
    _table->setFocus();
    awake();
}

void QMMarkerController::showFront() {
    if (!isVisible())
        return;
    const auto document = QMSoundDocument::current();
    const auto list = document ? document->markers() : nullptr;
    if (list != _markers->list())
        _markers->setList(list);
    if (document)
        _markers->setTimeBase({document->rate(), double(document->beats())});
}

/// Moves the insertion point to the selected marker and scrolls there, without changing the zoom.
void QMMarkerController::goTo(const QItemSelection &chosen) {
    const auto document = QMSoundDocument::current();
    auto *window = document ? dynamic_cast<QMViewController *>(document->window()) : nullptr;
    if (!window || chosen.size() != 1 || chosen.first().height() != 1)
        return;
    const int64_t place = _markers->markers()[size_t(chosen.first().top())].position;
    if (document->currentTrack())
        document->currentTrack()->sound()->setSafeSelection({place, place});
    window->scrollToMiddle(double(place));
}

void QMMarkerController::removeChosen() {
    QMMarkerList::Markers chosen;
    for (const QItemSelectionRange &range : _table->selectionModel()->selection())
        chosen.insert(chosen.end(), _markers->markers().begin() + range.top(),
                      _markers->markers().begin() + range.bottom() + 1);
    _markers->list()->removeMarkers(chosen);
}
