#pragma once

#include <QWidget>

class UnitValues;

/// The plain view of an open effect unit. It has a row for each parameter, below the titles of their groups.
class QMAUView : public QWidget {
public:
    explicit QMAUView(UnitValues &values);

protected:
    bool eventFilter(QObject *control, QEvent *event) override;
};
