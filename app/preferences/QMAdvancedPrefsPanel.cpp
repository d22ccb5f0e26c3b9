#include "app/preferences/QMAdvancedPrefsPanel.h"

#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Numbers.h"
#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"
#include "platform/desktop/NumberField.h"
#include "platform/desktop/Settings.h"
#include "platform/system/UserDefaults.h"

#include <QAbstractTableModel>
#include <QHeaderView>
#include <QShortcut>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace {

enum Column { Name, Value };

QString text(const QString &key) { return QCoreApplication::translate("QMAdvancedPrefsPanel", key.toUtf8()); }

class Model : public QAbstractTableModel {
public:
    Model(platform::Settings &settings, QObject *parent) :
        QAbstractTableModel(parent),
        _rows(platform::UserDefaults::standard().value("QMAdvancedPrefsList").toList()),
        _settings(settings) {
        connect(&settings, &platform::Settings::changed, this,
                [this] { Q_EMIT dataChanged(index(0, Value), index(rowCount() - 1, Value)); });
    }

    QVariantMap row(const QModelIndex &index) const { return _rows[index.row()].toMap(); }
    QString explanation(const QModelIndex &index) const {
        return text(row(index)["pref"].toString() + "-Desc");
    }
    bool isNumber(const QModelIndex &index) const { return row(index)["type"] == "Number"; }

    int rowCount(const QModelIndex &parent = {}) const override {
        return parent.isValid() ? 0 : int(_rows.size());
    }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : 2; }

    QVariant headerData(int section, Qt::Orientation, int role) const override {
        if (role != Qt::DisplayRole)
            return {};
        return section == Name ? QCoreApplication::translate("QMAdvancedPrefsPanel", "Setting")
                               : QCoreApplication::translate("QMAdvancedPrefsPanel", "Value");
    }

    Qt::ItemFlags flags(const QModelIndex &index) const override {
        const Qt::ItemFlags flags = QAbstractTableModel::flags(index);
        if (index.column() == Name)
            return flags;
        return flags | (isNumber(index) ? Qt::ItemIsEditable : Qt::ItemIsUserCheckable);
    }

    QVariant data(const QModelIndex &index, int role) const override {
        const QString key = row(index)["pref"].toString();
        if (role == Qt::ToolTipRole)
            return platform::asToolTip(explanation(index));
        if (index.column() == Name)
            return role == Qt::DisplayRole ? text(key + "-Name") : QVariant();
        const QVariant value = _settings.value(key);
        if (!isNumber(index))
            return role == Qt::CheckStateRole ? (value.toBool() ? Qt::Checked : Qt::Unchecked) : QVariant();
        return role == Qt::DisplayRole || role == Qt::EditRole ? value : QVariant();
    }

    bool setData(const QModelIndex &index, const QVariant &value, int role) override {
        const QString key = row(index)["pref"].toString();
        const QVariant taken = role == Qt::CheckStateRole ? QVariant(value == Qt::Checked) : value;
        _settings.setValue(key, platform::inTypeOf(_settings.value(key), taken));
        return true;
    }

private:
    const QVariantList _rows;
    platform::Settings &_settings;
};

/// Edits numbers in a field with the limits of their setting.
class Delegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &,
                          const QModelIndex &index) const override {
        const QVariantMap row = static_cast<const Model *>(index.model())->row(index);
        auto *number = new platform::DecimalNumberField(parent);
        number->setFrame(false);
        number->setDecimals(index.data(Qt::EditRole).typeId() == QMetaType::Double ? 2 : 0);
        number->setRange(row.value("min", -Limitless).toDouble(), row.value("max", Limitless).toDouble());
        return number;
    }

    QString displayText(const QVariant &value, const QLocale &) const override {
        return QStyledItemDelegate::displayText(value, platform::numberLocale());
    }

    /// Makes the row as high as its field.
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override {
        const QSize size = QStyledItemDelegate::sizeHint(option, index);
        return size.expandedTo({0, QDoubleSpinBox().sizeHint().height()});
    }

private:
    static constexpr double Limitless = 1e9;
};

} // namespace

QMAdvancedPrefsPanel::QMAdvancedPrefsPanel() :
    QMBasicPrefsPanel("AdvancedPrefPane"), _table(findChild<QTreeView *>("settings")) {
    auto *model = new Model(controls(), this);
    _table->setModel(model);
    _table->setItemDelegate(new Delegate(_table));
    _table->header()->setStretchLastSection(false);
    _table->header()->setMinimumSectionSize(100);
    _table->header()->setSectionResizeMode(Value, QHeaderView::ResizeToContents);
    _table->header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    connect(_table, &QTreeView::doubleClicked, this, [this](const QModelIndex &index) {
        if (index.column() == Name)
            explain(index);
    });
    // Moves the selection to the value, so that it gets the keys.
    connect(_table->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this](const QModelIndex &current) {
                if (current.isValid() && current.column() == Name)
                    _table->setCurrentIndex(current.siblingAtColumn(Value));
            });
    new QShortcut(Qt::Key_Return, _table, [this] { explain(_table->currentIndex()); }, Qt::WidgetShortcut);
}

void QMAdvancedPrefsPanel::explain(const QModelIndex &index) const {
    if (index.isValid())
        QMErrorPresenter::showInfo(
            {.message = index.siblingAtColumn(Name).data().toString(),
             .description = static_cast<const Model *>(index.model())->explanation(index),
             .icon = QMessageBox::Information},
            window());
}
