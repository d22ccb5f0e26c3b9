#pragma once

#include "platform/desktop/Commands.h"

#include <QTableView>

/// A table with Select All, and with Delete, which the Delete key does as well.
class QMTableView : public QTableView, public platform::CommandTarget {
    Q_OBJECT
public:
    using QTableView::QTableView;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

Q_SIGNALS:
    /// The user wants the selected rows gone. Whoever keeps them removes them.
    void deleteRequested();

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
