#include "app/units/QMAUView.h"

#include "app/units/OpenUnit.h"
#include "app/units/ParameterControls.h"
#include "app/units/UnitValues.h"
#include "platform/base/Text.h"
#include "platform/desktop/Binder.h"

#include <QEvent>
#include <QFormLayout>
#include <QLabel>

using platform::UnitParameter;

/// Returns a label. Titles of groups are bold.
static QLabel *labelWith(const QString &text, bool isTitle = false) {
    auto *label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    if (isTitle) {
        QFont bold = label->font();
        bold.setBold(true);
        label->setFont(bold);
    }
    return label;
}

QMAUView::QMAUView(UnitValues &values) {
    auto *rows = new QFormLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    QString group;
    for (const UnitParameter &parameter : values.unit().parameters()) {
        if (parameter.isHidden)
            continue;
        if (group != parameter.group)
            rows->addRow(labelWith(group = parameter.group, true));
        QWidget *control = controlFor(parameter);
        const bool saysItself = parameter.kind == UnitParameter::Kind::Trigger;
        QLabel *label = labelWith(saysItself ? QString() : parameter.name);
        label->setToolTip(platform::asToolTip(parameter.help));
        rows->addRow(label, control);
        if (!focusProxy() && parameter.kind != UnitParameter::Kind::Output)
            setFocusProxy(control);
    }
    if (rows->rowCount() == 0)
        rows->addRow(labelWith(tr("This effect has nothing to set.")));
    for (QWidget *control : findChildren<QWidget *>()) {
        control->installEventFilter(this);
        if (control->focusPolicy() == Qt::WheelFocus)
            control->setFocusPolicy(Qt::StrongFocus);
    }
    new platform::Binder(this, &values);
}

/// Lets the mouse wheel scroll, except over a focused control, whose value it changes.
bool QMAUView::eventFilter(QObject *control, QEvent *event) {
    if (event->type() != QEvent::Wheel || static_cast<QWidget *>(control)->hasFocus())
        return false;
    event->ignore();
    return true;
}
