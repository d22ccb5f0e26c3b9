#include "app/recording/RecordingSign.h"

#include "platform/desktop/Appearance.h"

#include <QApplication>
#include <QMainWindow>
#include <QMenuBar>
#include <QPointer>
#include <QResizeEvent>
#include <QTimer>
#include <QToolButton>
#include <algorithm>

using namespace std::chrono_literals;

namespace {

std::vector<const platform::Job *> recordings; ///< the functions that show the running recordings

/// A button at the end of a menu bar. The menu bar keeps its height, and all its menus stay visible if there
/// is room for at least an icon.
class Sign : public QToolButton {
public:
    explicit Sign(QMenuBar &bar) :
        _menus(bar.sizeHint().width(), bar.actionGeometry(bar.actions()[0]).height()) {
        setIcon(platform::tintedIcon(":/icons/record.svg"));
        setText(RecordingSign::tr("Recording"));
        setToolTip(RecordingSign::tr("Shows the window that records"));
        setAutoRaise(true);
        setFocusPolicy(Qt::NoFocus);
        // Some desktops only let a window come to the front when a button is pressed, not when it is
        // released.
        connect(this, &QToolButton::pressed, this, [] { (*recordings.back())(); });
        fitInto(bar.width());
        bar.installEventFilter(this);
        bar.setCornerWidget(this);
        show();
    }

    QSize sizeHint() const override {
        const QSize wanted = QToolButton::sizeHint();
        return {wanted.width(), std::min(wanted.height(), _menus.height())};
    }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::Resize)
            fitInto(static_cast<QResizeEvent *>(event)->size().width());
        return false;
    }

private:
    void fitInto(int width) {
        setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        if (_menus.width() + sizeHint().width() > width)
            setToolButtonStyle(Qt::ToolButtonIconOnly);
    }

    const QSize _menus;
};

/// Shows the sign in all menu bars while it exists. It ends with the application at the latest.
class Signs : public QObject {
public:
    Signs() : QObject(qApp) {
        // Checks regularly, because windows can open at any time.
        QObject::connect(&_timer, &QTimer::timeout, &_timer, [this] { add(); });
        _timer.start(300ms);
        add();
    }
    ~Signs() override {
        for (const QPointer<QToolButton> &button : _buttons) {
            if (!button)
                continue;
            static_cast<QMenuBar *>(button->parentWidget())->setCornerWidget(nullptr);
            delete button;
        }
    }

private:
    void add() {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            const auto *window = qobject_cast<QMainWindow *>(widget);
            auto *bar = window ? qobject_cast<QMenuBar *>(window->menuWidget()) : nullptr;
            if (!bar || bar->actions().isEmpty() || bar->cornerWidget())
                continue;
            _buttons.emplace_back(new Sign(*bar));
        }
    }

    QTimer _timer;
    std::vector<QPointer<QToolButton>> _buttons;
};

QPointer<Signs> signs;

} // namespace

RecordingSign::RecordingSign(const platform::Job &show) : _show(show) {
    recordings.push_back(&_show);
    if (!signs)
        signs = new Signs;
}

RecordingSign::~RecordingSign() {
    std::erase(recordings, &_show);
    if (recordings.empty())
        delete signs;
}
