#pragma once

#include <QStyledItemDelegate>
#include <QVariantMap>

/// Draws a schedule in a row, which holds it under Role: its name, when and what it records, and whether it
/// does now.
class QMSchedulerCell : public QStyledItemDelegate {
    Q_OBJECT
public:
    static constexpr int Role = Qt::UserRole, Details = Role + 1; ///< details()
    using QStyledItemDelegate::QStyledItemDelegate;

    static QString title(const QVariantMap &schedule);
    static QString comment(const QVariantMap &schedule); ///< when it records
    /// How long, from where, and into which folder. Looks for the inputs of now.
    static QString details(const QVariantMap &schedule);

    void paint(QPainter *painter, const QStyleOptionViewItem &option,
               const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
};
