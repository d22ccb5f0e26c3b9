#include "app/programs/RecordedProgram.h"

#include "app/programs/VirtualOutput.h"
#include "platform/audio/Devices.h"
#include "platform/events/Notifications.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::UserDefaults;

RecordedProgram RecordedProgram::chosen() {
    const UserDefaults &defaults = UserDefaults::standard();
    return {defaults.string("QMSystemRecordingSettings"), defaults.string("QMSystemRecordingName")};
}

void RecordedProgram::choose() const {
    UserDefaults &defaults = UserDefaults::standard();
    defaults.setValue("QMSystemRecordingSettings", id);
    defaults.setValue("QMSystemRecordingName", name);
    platform::Notifications::post(Chosen, nullptr);
}

RecordedProgram RecordedProgram::fromSettings(const QVariantMap &settings) {
    return {settings["bundleID"].toString(), settings["name"].toString()};
}

QVariantMap RecordedProgram::settings() const { return {{"bundleID", id}, {"name", name}}; }

bool RecordedProgram::isThere() const {
    if (id.isEmpty())
        return true;
    if (id == VirtualOutput::Id)
        return VirtualOutput::isThere();
    const auto programs = platform::Devices::shared().programs();
    return std::ranges::find(programs, id, &platform::AudioProgram::id) != programs.end();
}
