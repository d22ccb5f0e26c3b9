#include "framework/dialogs/VLPreferenceWindowController.h"

#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QButtonGroup>
#include <QCloseEvent>
#include <QGridLayout>
#include <QLabel>
#include <QScreen>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>
#include <map>

using platform::UserDefaults;

static constexpr int IconSize = 32;
static constexpr int IconsInRow = 7;

struct VLPreferenceWindowController::Page {
    VLPreferencePane pane;
    QToolButton *button;
    QWidget *view = nullptr;
};

static QToolButton *makeButton(const VLPreferencePane &pane, bool chooses) {
    auto *button = new QToolButton;
    button->setCheckable(chooses);
    button->setAutoExclusive(chooses); // makes it a radio button for screen readers
    button->setText(pane.label);
    button->setIcon(pane.icon);
    button->setIconSize({IconSize, IconSize});
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::StrongFocus);
    return button;
}

static QFrame *makeLine() {
    auto *line = new QFrame;
    line->setFrameStyle(int(QFrame::HLine) | QFrame::Sunken);
    return line;
}

VLPreferenceWindowController::VLPreferenceWindowController(const QString &autosaveName, QWidget *fixedView) :
    _autosaveName(autosaveName),
    _fixedView(fixedView),
    _buttons(new QButtonGroup(this)),
    _bar(new QHBoxLayout),
    _content(new QVBoxLayout) {
    resize(1, 1); // the window grows as panes need it
    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    column->setContentsMargins({});
    column->setSpacing(0);
    _bar->setContentsMargins(6, 6, 6, 4);
    _bar->setSpacing(2);
    _bar->addStretch();
    column->addLayout(_bar);
    column->addWidget(makeLine());
    column->addLayout(_content, 1);
    if (fixedView)
        column->addWidget(fixedView);
    connect(_buttons, &QButtonGroup::buttonClicked, this, [this](QAbstractButton *button) {
        selectPane(button->objectName());
        if (_active)
            _active->button->setChecked(true);
    });
}

VLPreferenceWindowController::~VLPreferenceWindowController() = default;

VLPreferenceWindowController::Page *VLPreferenceWindowController::page(const QString &identifier) const {
    const auto found =
        std::ranges::find(_pages, identifier, [](const auto &page) { return page->pane.identifier; });
    return found == _pages.end() ? nullptr : found->get();
}

bool VLPreferenceWindowController::addPane(const VLPreferencePane &pane) {
    if (page(pane.identifier))
        return false;
    QToolButton *button = makeButton(pane, true);
    button->setObjectName(pane.identifier);
    _buttons->addButton(button);
    _bar->insertWidget(_bar->count() - 1, button);
    _pages.push_back(std::make_unique<Page>(pane, button));
    return true;
}

std::vector<QString> VLPreferenceWindowController::panes() const {
    std::vector<QString> identifiers;
    for (const auto &page : _pages)
        identifiers.push_back(page->pane.identifier);
    return identifiers;
}

QString VLPreferenceWindowController::activePane() const {
    return _active ? _active->pane.identifier : QString();
}

bool VLPreferenceWindowController::selectPane(const QString &identifier) {
    Page *next = page(identifier);
    if (!next || next == _active)
        return next;
    if (shouldSelect && !shouldSelect(identifier))
        return false;
    change(next, view(*next), next->pane.title.isEmpty() ? next->pane.label : next->pane.title);
    return true;
}

bool VLPreferenceWindowController::showAll(Order order) {
    if (shouldSelect && !shouldSelect({}))
        return false;
    change(nullptr, makeOverview(order), tr("Preferences"));
    return true;
}

/// Returns the widget of a page, and creates it at the first call. The controls of the fixed view follow
/// those of all panes in the Tab order.
QWidget *VLPreferenceWindowController::view(Page &page) {
    if (page.view)
        return page.view;
    page.view = page.pane.make();
    _content->addWidget(page.view);
    if (_fixedView) {
        QList<QWidget *> fields = _fixedView->findChildren<QWidget *>();
        fields.prepend(_fixedView);
        for (QWidget *field : fields)
            if (QWidget *last = previousInFocusChain(); last != field)
                setTabOrder(last, field);
    }
    return page.view;
}

QWidget *VLPreferenceWindowController::makeOverview(Order order) {
    std::map<QString, std::vector<Page *>> groups;
    for (const auto &page : _pages)
        groups[order == ByCategory ? page->pane.category : QString()].push_back(page.get());
    auto *overview = new QWidget;
    auto *column = new QVBoxLayout(overview);
    for (auto &[category, pages] : groups) {
        if (column->count() > 0)
            column->addWidget(makeLine());
        if (!category.isEmpty()) {
            auto *caption = new QLabel(category);
            caption->setTextFormat(Qt::PlainText);
            QFont bold = caption->font();
            bold.setBold(true);
            caption->setFont(bold);
            column->addWidget(caption);
        }
        std::ranges::sort(pages, [](const Page *a, const Page *b) {
            return a->pane.label.localeAwareCompare(b->pane.label) < 0;
        });
        addIcons(column, pages);
    }
    column->addStretch();
    _content->addWidget(overview);
    return overview;
}

void VLPreferenceWindowController::addIcons(QVBoxLayout *column, const std::vector<Page *> &pages) {
    auto *grid = new QGridLayout;
    for (int index = 0; index < int(pages.size()); ++index) {
        QToolButton *button = makeButton(pages[size_t(index)]->pane, false);
        connect(button, &QToolButton::clicked, this,
                [this, pane = pages[size_t(index)]->pane.identifier] { selectPane(pane); });
        grid->addWidget(button, index / IconsInRow, index % IconsInRow, Qt::AlignCenter);
    }
    column->addLayout(grid);
}

void VLPreferenceWindowController::change(Page *page, QWidget *content, const QString &title) {
    const bool isOpen = isVisible();
    if (isOpen)
        leave();
    if (_shown)
        _shown->hide();
    if (_shown && !_active)
        _shown->deleteLater(); // later, because the icon that was clicked may be part of it
    _active = page;
    _shown = content;
    _buttons->setExclusive(page != nullptr);
    for (const auto &other : _pages)
        other->button->setChecked(other.get() == page);
    content->show();
    setWindowTitle(title);
    fitTo(page);
    if (isOpen && page && page->pane.didSelect)
        page->pane.didSelect();
}

QString VLPreferenceWindowController::sizeKey(const Page &page) const {
    return _autosaveName + '-' + page.pane.identifier;
}

/// Returns the least height for a width: the narrower the window, the more lines its texts have.
int VLPreferenceWindowController::leastHeightAt(int width) const {
    const QLayout &content = *centralWidget()->layout();
    const int ofLines = content.minimumHeightForWidth(width) - content.minimumSize().height();
    return minimumSizeHint().height() + std::max(ofLines, 0); // the hint includes the menu bar
}

/// Gives the window the size for a page. Pages that don't fit the present width get the size that the user
/// gave them.
void VLPreferenceWindowController::fitTo(const Page *page) {
    centralWidget()->layout()->activate();
    layout()->activate();
    if (isMaximized() || isFullScreen())
        return;
    const QSize fitting = sizeHint();
    const QVariantList stored =
        page ? UserDefaults::standard().value(sizeKey(*page)).toList() : QVariantList();
    QSize size(std::max(width(), fitting.width()), fitting.height());
    if (stored.size() == 2) {
        if (fitting.width() > width())
            size.setWidth(std::max(size.width(), stored[0].toInt()));
        size.setHeight(stored[1].toInt());
    }
    size.setHeight(std::max(size.height(), leastHeightAt(size.width())));
    const QRect screen = this->screen()->availableGeometry();
    resize(size.boundedTo(screen.size()));
    if (isVisible() && frameGeometry().bottom() > screen.bottom())
        move(x(), std::max(screen.top(), screen.bottom() + 1 - frameGeometry().height()));
}

/// Grows when a text has got more lines.
bool VLPreferenceWindowController::event(QEvent *event) {
    const bool isHandled = QMainWindow::event(event);
    if (event->type() != QEvent::LayoutRequest || !isVisible() || isMaximized() || isFullScreen())
        return isHandled;
    const int least = std::min(leastHeightAt(width()), screen()->availableGeometry().height());
    if (height() < least)
        resize(width(), least);
    return isHandled;
}

/// Tells the visible pane that it is left, for another one or because the window closes.
void VLPreferenceWindowController::leave() {
    if (!_active)
        return;
    if (!isMaximized() && !isFullScreen())
        UserDefaults::standard().setValue(sizeKey(*_active), QVariantList{width(), height()});
    if (_active->pane.didUnselect)
        _active->pane.didUnselect();
}

void VLPreferenceWindowController::showEvent(QShowEvent *event) {
    QMainWindow::showEvent(event);
    if (event->spontaneous())
        return;
    if (!_shown && !_pages.empty())
        selectPane(_pages[0]->pane.identifier); // its size determines where the middle is
    else if (_active && _active->pane.didSelect)
        _active->pane.didSelect();
    // Otherwise the first button would get the focus.
    if (_active && !focusWidget())
        _active->button->setFocus();
    if (!platform::restoreFrame(*this, "QMWindowPos-" + _autosaveName, Qt::Horizontal))
        move(screen()->availableGeometry().center() - rect().center());
    platform::bringInSight(*this);
}

void VLPreferenceWindowController::hideEvent(QHideEvent *event) {
    if (!event->spontaneous()) {
        platform::saveFrame(*this, "QMWindowPos-" + _autosaveName);
        leave();
    }
    QMainWindow::hideEvent(event);
}

void VLPreferenceWindowController::closeEvent(QCloseEvent *event) {
    event->setAccepted(!shouldClose || shouldClose());
}

#include "moc_VLPreferenceWindowController.cpp"
