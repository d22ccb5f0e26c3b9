#include "platform/desktop/Forms.h"

#include "platform/base/Log.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/NumberField.h"
#include "platform/desktop/OrderedList.h"

#include <QAbstractButton>
#include <QFile>
#include <QHash>
#include <QUiLoader>

namespace platform {

namespace {

QHash<QString, std::function<QWidget *()>> &formClasses() {
    static QHash<QString, std::function<QWidget *()>> classes = {
        {"platform::OrderedList", [] { return new OrderedList; }},
        {"QDoubleSpinBox", [] { return new DecimalNumberField; }},
        {"QSpinBox", [] { return new WholeNumberField; }},
    };
    return classes;
}

class Loader : public QUiLoader {
public:
    explicit Loader(QWidget *root) : _root(root) {}

    QWidget *createWidget(const QString &className, QWidget *parent, const QString &name) override {
        if (!parent)
            return _root;
        const auto make = formClasses().value(className);
        if (!make)
            return QUiLoader::createWidget(className, parent, name);
        QWidget *widget = make();
        widget->setParent(parent);
        widget->setObjectName(name);
        return widget;
    }

private:
    QWidget *_root;
};

} // namespace

void addFormClass(const QString &name, const std::function<QWidget *()> &make) { formClasses()[name] = make; }

void loadForm(const QString &name, QWidget *widget) {
    QFile file(":/forms/" + name + ".ui");
    Loader loader(widget);
    if (!file.open(QIODevice::ReadOnly) || !loader.load(&file))
        qCCritical(logger) << "No form" << name << loader.errorString();
    for (auto *button : widget->findChildren<QAbstractButton *>())
        if (const QString icon = button->property("iconName").toString(); !icon.isEmpty())
            button->setIcon(tintedIcon(":/icons/" + icon + ".svg"));
}

} // namespace platform
