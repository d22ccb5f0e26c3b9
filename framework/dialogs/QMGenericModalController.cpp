#include "framework/dialogs/QMGenericModalController.h"

#include "framework/controls/QMWiderButton.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/TabKey.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QVBoxLayout>

using platform::Strip;

QMGenericModalController::QMGenericModalController(const QString &form) :
    _formName(form),
    _form(new QWidget(this)),
    _widthOfTitle(new QSpacerItem(0, 0)),
    _footer(new QHBoxLayout) {
    platform::loadForm(form, _form);
    if (_form->layout())
        _form->layout()->setContentsMargins({});
    auto *layout = new QVBoxLayout(this);
    layout->addItem(_widthOfTitle);
    layout->addWidget(_form);
    layout->addLayout(_footer);
    connect(this, &QWidget::windowTitleChanged, this, &QMGenericModalController::makeRoomForTitle);
    setWindowTitle(_form->windowTitle());

    _buttons = _form->findChild<QDialogButtonBox *>();
    if (!_buttons) {
        _buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        _footer->addWidget(_buttons, 1);
    }
    if (QPushButton *close = _buttons->button(QDialogButtonBox::Close))
        close->setAutoDefault(false); // the Enter key only confirms the text that is being typed
    connect(_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

/// Makes the dialog wide enough for its title, to which the desktop adds the program's name and buttons.
void QMGenericModalController::makeRoomForTitle() {
    QFont bold = font(); // many desktops write titles in bold
    bold.setBold(true);
    const QString title = windowTitle() + " — " + QApplication::applicationDisplayName();
    _widthOfTitle->changeSize(QFontMetrics(bold).horizontalAdvance(title) + 120, 0);
    layout()->invalidate();
}

void QMGenericModalController::runModalWithParent(QWidget *window, const Completion &completion) {
    if (window)
        setParent(window->window(), windowFlags());
    run(window ? Qt::WindowModal : Qt::ApplicationModal, completion);
}

void QMGenericModalController::runNonmodal(const Completion &completion) { run(Qt::NonModal, completion); }

void QMGenericModalController::run(Qt::WindowModality modality, const Completion &completion) {
    connect(this, &QDialog::finished, this, [this, completion](int answer) {
        deleteLater();
        if (completion)
            completion(Answer(answer));
    });
    setWindowModality(modality);
    appear();
}

void QMGenericModalController::appear() {
    prepare();
    focusFirstField();
    show(); // raise() just after it would make GNOME forget the size of the dialog
    activateWindow();
}

bool QMGenericModalController::runModal() {
    prepare();
    focusFirstField();
    return exec() == OK;
}

void QMGenericModalController::ok() {
    if (validateDialog())
        done(OK);
}

void QMGenericModalController::cancel() { done(Cancelled); }

platform::Settings *QMGenericModalController::shownSettings() const {
    return _binder ? _binder->settings() : nullptr;
}

void QMGenericModalController::bindTo(platform::Settings *settings) {
    _binder = new platform::Binder(_form, settings);
}

bool QMGenericModalController::validateDialog() { return !_binder || _binder->commit(); }

bool QMGenericModalController::focusNextPrevChild(bool next) {
    return platform::moveFocusAsRead(*this, next);
}

void QMGenericModalController::prepare() {
    setResult(Cancelled);
    if (!_strip)
        _strip = new Strip(this, {.items = stripItems()},
                           [this](const QString &item) { return makeStripItem(item); });
}

static bool isField(const QWidget *widget) {
    const bool isOfTabs = qobject_cast<const QTabWidget *>(widget) || qobject_cast<const QTabBar *>(widget) ||
                          qobject_cast<const QTabBar *>(widget->parent());
    return widget->focusPolicy() & Qt::TabFocus && widget->isEnabled() && !isOfTabs &&
           !qobject_cast<const QPushButton *>(widget);
}

/// Sets the focus so that the user can type at once. The settings must be shown, because they enable and
/// disable fields.
void QMGenericModalController::focusFirstField() {
    if (_form->focusProxy())
        return _form->setFocus(Qt::TabFocusReason);
    QWidget *field = _form->nextInFocusChain();
    while (field != _form && !isField(field))
        field = field->nextInFocusChain();
    field->setFocus(Qt::TabFocusReason);
}

QStringList QMGenericModalController::stripItems() const {
    return {Strip::Space, "Cancel", "OK", Strip::Space};
}

Strip::Item QMGenericModalController::makeStripItem(const QString &identifier) {
    const bool isOK = identifier == "OK";
    const auto role = isOK ? QDialogButtonBox::AcceptRole : QDialogButtonBox::RejectRole;
    for (QAbstractButton *own : _buttons->buttons()) {
        if (_buttons->buttonRole(own) != role)
            continue;
        auto *button =
            Strip::dress(new QMWiderButton(own->text().remove('&')), isOK ? QColor(45, 108, 212) : QColor());
        connect(button, &QPushButton::clicked, own, [own] { own->click(); });
        return {button, -1000};
    }
    return {};
}

#include "moc_QMGenericModalController.cpp"
