#pragma once

#include <QWidget>

class UnitValues;

/// The plain view of an open effect unit, made from its parameters: a row for each, under the titles of their
/// groups.
class QMAUView : public QWidget {
public:
    explicit QMAUView(UnitValues &values);

protected:
    bool eventFilter(QObject *control, QEvent *event) override;
};
