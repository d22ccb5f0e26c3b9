/*
 * Connects the parts of a live instrument's window, which come from a form: the input drives the
 * view, and the settings configure it. The constructor loads the form first, because everything
 * else refers to its widgets. After that, sound, restarts and problems flow from the input to the
 * view through signals, without passing through this class.
 */
#include "app/analysis/live/QMRealTimeController.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/analysis/live/FullScreen.h"
#include "app/analysis/live/LiveInput.h"
#include "app/analysis/live/LiveView.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/TabKey.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>
#include <QToolButton>

static bool staysOnTop() { return platform::UserDefaults::standard().boolean("QMRealTimeTop"); }

QMRealTimeController::QMRealTimeController(const QString &form, const QString &frameKey,
                                           const QVariantMap &settings) {
    platform::loadForm(form, this);
    // The cast isn't checked, so the form must really have a LiveView under this name.
    _view = static_cast<LiveView *>(findChild<QWidget *>("view"));
    _input = findChild<LiveInput *>("input");
    _view->setAccessibleName(windowTitle());
    setWindowFlag(Qt::WindowStaysOnTopHint,
                  staysOnTop()); // set before the window is shown, since it would move otherwise
    platform::rememberFrame(this, frameKey);

    connect(_input, &LiveInput::advanced, _view, &LiveView::advance);
    connect(_input, &LiveInput::restarted, _view, &LiveView::restart);
    connect(_input, &LiveInput::problemChanged, _view, &LiveView::setMessage);
    connect(findChild<QToolButton *>("fullScreen"), &QToolButton::clicked, this,
            [this] { platform::perform({.command = "goFullScreen:"}, this); });
    platform::keepFocusFromMouse(*this);
    platform::useSpace(*this, [this] { _input->toggleHold(); });

    // Connected before the settings get their first values, so that the view can receive these
    // too. The binder follows when the values exist.
    connect(&_settings, &platform::Settings::changed, _view,
            [this] { _view->setSettings(_settings.values()); });
    _settings.setValues(settings);
    new platform::Binder(this, &_settings);
}

void QMRealTimeController::fillList(const QString &name, const QList<std::pair<QString, int>> &entries) {
    fill(*findChild<QComboBox *>(name), entries);
}

void QMRealTimeController::showWindow() {
    // Changing a window flag hides a visible window in Qt. So a changed preference takes effect
    // when the window is next opened.
    if (!isVisible())
        setWindowFlag(Qt::WindowStaysOnTopHint, staysOnTop());
    show();
    raise();
    activateWindow();
}

const platform::CommandTable &QMRealTimeController::commands() const {
    static const auto table =
        platform::CommandTable().add("goFullScreen:", &QMRealTimeController::goFullScreen);
    return table;
}

// The pointer becomes null when the full screen is destroyed, which makes the command available
// again.
bool QMRealTimeController::validate(platform::CommandItem &) { return !_fullScreen; }

void QMRealTimeController::goFullScreen() {
    _fullScreen = new FullScreen(_view);
    connect(_fullScreen, &FullScreen::spacePressed, _input, &LiveInput::toggleHold);
}

#include "moc_QMRealTimeController.cpp"
