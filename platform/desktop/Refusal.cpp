#include "platform/desktop/Refusal.h"

#include "platform/desktop/OwnViews.h"

#include <QFormLayout>
#include <QGuiApplication>
#include <QToolTip>

namespace platform {

/// Mixes the colours of the field with red, light or dark.
static QPalette marked(QPalette palette) {
    const QColor base = palette.color(QPalette::Base), red(220, 40, 40);
    const auto mixed = [](int a, int b) { return (3 * a + b) / 4; };
    palette.setColor(QPalette::Base, QColor(mixed(base.red(), red.red()), mixed(base.green(), red.green()),
                                            mixed(base.blue(), red.blue())));
    return palette;
}

void Refusal::show(QLineEdit *field, const QString &help) {
    Refusal *refusal = nullptr;
    for (QObject *child : field->children())
        if (auto *earlier = dynamic_cast<Refusal *>(child))
            refusal = earlier;
    if (!refusal)
        refusal = new Refusal(field);
    refusal->tell(help);
}

Refusal::Refusal(QLineEdit *field) : QObject(field), _field(field) {
    field->setPalette(marked(field->palette()));
    connect(field, &QLineEdit::textChanged, this, &Refusal::end);
}

void Refusal::tell(const QString &help) {
    describe(_field, help);
    // If the field loses the focus because a button is pressed, nothing may move away from the mouse.
    if (help.isEmpty() || _help || QGuiApplication::mouseButtons() != Qt::NoButton)
        return;
    auto *rows = qobject_cast<QFormLayout *>(_field->parentWidget()->layout());
    int row = -1;
    QFormLayout::ItemRole role = {};
    if (rows)
        rows->getWidgetPosition(_field, &row, &role);
    if (row < 0)
        return QToolTip::showText(_field->mapToGlobal(QPoint(0, -2 * _field->height())), help, _field);
    _help = new QLabel(help);
    rows->insertRow(row + 1, QString(), _help);
}

void Refusal::end() {
    _field->setPalette({});
    _field->setAccessibleDescription({});
    if (_help)
        static_cast<QFormLayout *>(_field->parentWidget()->layout())->removeRow(_help);
    delete this;
}

} // namespace platform
