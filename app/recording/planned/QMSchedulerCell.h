#pragma once

#include <QStyledItemDelegate>
#include <QVariantMap>

/// Draws the row of a schedule, which is the item's data for Role: the name, the time, the input, and whether
/// it is being recorded.
class QMSchedulerCell : public QStyledItemDelegate {
    Q_OBJECT
public:
    static constexpr int Role = Qt::UserRole, Details = Role + 1; ///< Details is for the text of details()
    using QStyledItemDelegate::QStyledItemDelegate;

    static QString title(const QVariantMap &schedule);
    static QString comment(const QVariantMap &schedule); ///< the time of the recording
    /// Returns the duration, the input and the folder. The text depends on the inputs that are currently
    /// available.
    static QString details(const QVariantMap &schedule);

    void paint(QPainter *painter, const QStyleOptionViewItem &option,
               const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
};
