#pragma once

#include "framework/effects/QMBatchAction.h"
#include "platform/desktop/OrderedList.h"

/// The actions of a batch. They can be dragged to another batch, which copies them.
class ActionListView : public platform::OrderedList {
    Q_OBJECT
public:
    using Actions = std::vector<std::shared_ptr<QMBatchAction>>;
    explicit ActionListView(QWidget *parent = nullptr);

    Actions actions() const;
    void insert(int row, const Actions &actions); ///< also selects them

    /// Returns the selected action if it is the only one and has settings, or else null.
    std::shared_ptr<QMBatchAction> selectedWithSettings() const;
    void showNames();

Q_SIGNALS:
    void changed();

protected:
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QList<QListWidgetItem *> &items) const override;
    bool dropMimeData(int row, const QMimeData *data, Qt::DropAction action) override;
};
