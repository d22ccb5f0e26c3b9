#include "app/recording/RecordingSign.h"

#include "platform/desktop/Appearance.h"

#include <QApplication>
#include <QMainWindow>
#include <QMenuBar>
#include <QPointer>
#include <QTimer>
#include <QToolButton>
#include <algorithm>

using namespace std::chrono_literals;

namespace {

std::vector<const platform::Job *> recordings; ///< how each of them is shown

/// In the menu bars, until it goes, at the latest with the application.
class Signs : public QObject {
public:
    Signs() : QObject(qApp) {
        QObject::connect(&_timer, &QTimer::timeout, &_timer, [this] { add(); }); // windows open at any time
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
            auto *button = new QToolButton;
            button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            button->setIcon(platform::tintedIcon(":/icons/record.svg"));
            button->setText(RecordingSign::tr("Recording"));
            button->setToolTip(RecordingSign::tr("Shows the window that records"));
            button->setAutoRaise(true);
            button->setFocusPolicy(Qt::NoFocus);
            QObject::connect(button, &QToolButton::clicked, button, [] { (*recordings.back())(); });
            bar->setCornerWidget(button);
            button->show();
            _buttons.emplace_back(button);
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
