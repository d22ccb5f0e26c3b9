#include "app/units/QMAURackController.h"

#include "app/units/EffectList.h"
#include "app/units/EffectRows.h"
#include "app/units/OpenUnit.h"
#include "app/units/QMAUContainer.h"
#include "app/units/QMAUWrapper.h"
#include "app/units/QMEffectsTableView.h"
#include "app/units/UnitMenu.h"
#include "app/units/UnitValues.h"
#include "platform/events/Threads.h"

#include <QBoxLayout>
#include <QLabel>

static constexpr int ListWidth = 180;

QMAURackController::QMAURackController() :
    EffectsController("AURackWindow", "QMAURackController3", {}),
    _rows(new EffectRows(false, this)),
    _list(new EffectList(_rows)),
    _place(new QVBoxLayout),
    _hint(new QLabel(hintWithoutEffects())) {
    form()->setFocusProxy(_list);
    _list->setFixedWidth(ListWidth);
    _list->table().setHint({});
    _list->table().setMinimumHeight(200);
    _hint->setTextFormat(Qt::PlainText);
    _hint->setAlignment(Qt::AlignCenter);
    _hint->setForegroundRole(QPalette::PlaceholderText);
    _hint->setMinimumSize(360, 200);
    _place->addWidget(_hint);
    auto *row = new QHBoxLayout;
    row->addWidget(_list);
    row->addLayout(_place, 1);
    static_cast<QBoxLayout *>(layout())->insertLayout(1, row, 1);
    connect(_rows, &QAbstractItemModel::modelReset, this, &QMAURackController::rackChanged);
    connect(_list->table().selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &QMAURackController::showSelected);
}

QVariantMap QMAURackController::settings() const {
    QVariantList entries;
    for (const auto &effect : _rows->effects())
        entries += entryOf(*effect);
    return entries.isEmpty() ? QVariantMap() : QVariantMap{{"effects", entries}};
}

void QMAURackController::doSetSettings(const QVariantMap &settings) {
    Effects effects;
    for (const QVariant &entry : settings["effects"].toList())
        effects.push_back(effectFor(entry.toMap()));
    _rows->setEffects(effects);
    _list->table().selectRows(0, effects.empty() ? 0 : 1);
}

void QMAURackController::ok() { _rows->effects().empty() ? cancel() : EffectsController::ok(); }

void QMAURackController::done(int answer) {
    for (const auto &view : _views)
        if (view)
            view->finish();
    EffectsController::done(answer);
}

Effects QMAURackController::effects() const { return _rows->effects(); }

void QMAURackController::rackChanged() {
    for (auto view = _views.begin(); view != _views.end();) {
        const bool isThere = std::ranges::count(_rows->effects(), view.key()) > 0;
        if (!isThere)
            delete *view;
        view = isThere ? std::next(view) : _views.erase(view);
    }
    showSelected();
    followEffects();
}

// Views

void QMAURackController::showSelected() {
    const QList<int> selected = _list->table().selectedRows();
    const auto effect = selected.isEmpty() ? nullptr : _rows->effects()[size_t(selected.last())];
    const auto unit = std::dynamic_pointer_cast<QMAUWrapper>(effect);
    _hint->setText(!effect ? hintWithoutEffects() : tr("%1 is not installed.").arg(effect->name()));
    if (unit && unit->isInstalled() && !_views[unit])
        _views[unit] = newView(unit);
    showView(unit ? _views.value(unit) : nullptr);
}

void QMAURackController::showView(const QMAUContainer *shown) {
    for (const auto &view : _views)
        if (view)
            view->setVisible(view == shown);
    _hint->setVisible(!shown);
    fitWindow();
}

/// Fits the window to its content when the layout is complete.
void QMAURackController::fitWindow() {
    platform::inMainAfter(0, [self = QPointer(this)] {
        if (self)
            self->fitContent();
    });
}

QMAUContainer *QMAURackController::newView(const std::shared_ptr<QMAUWrapper> &unit) {
    auto *values = new UnitValues(unit);
    auto *view = new QMAUContainer(*values);
    values->setParent(view);
    _place->addWidget(view, 1);
    connect(&values->unit(), &OpenUnit::opened, view, &QMAUContainer::load);
    followUnit(values->unit());
    connect(&values->unit(), &OpenUnit::failed, view, [this, view, name = unit->name()] {
        view->deleteLater();
        _hint->setText(tr("%1 can't be shown.").arg(name));
        if (view->isVisible())
            showView(nullptr);
    });
    connect(view, &QMAUContainer::resized, this, &QMAURackController::fitWindow);
    return view;
}

#include "moc_QMAURackController.cpp"
