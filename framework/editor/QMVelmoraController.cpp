#include "framework/editor/QMVelmoraController.h"

#include "framework/base/SettingsColor.h"
#include "framework/model/QMTrack.h"
#include "platform/desktop/Appearance.h"
#include "platform/events/Notifications.h"
#include "platform/system/UserDefaults.h"

using platform::UserDefaults;

QMVelmoraController &QMVelmoraController::sharedInstance() {
    static QMVelmoraController instance;
    return instance;
}

std::shared_ptr<QMSound> QMVelmoraController::frontSound() const {
    const auto track = frontTrack();
    return track ? track->sound() : nullptr;
}

void QMVelmoraController::setCurrentStreamer(const std::shared_ptr<QMStreamer> &streamer) {
    _currentStreamer = streamer;
    platform::Notifications::post(StreamerChanged, streamer);
}

QColor QMVelmoraController::colorForKey(const QString &key) {
    const UserDefaults &defaults = UserDefaults::standard();
    const QColor dark =
        platform::Appearance::shared().isDark() ? colorFromMap(defaults.value(key + "-Dark")) : QColor();
    return dark.isValid() ? dark : colorFromMap(defaults.value(key));
}
