#include "app/repair/CrackFinder.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

static QString findClick(Driver &driver, Words &) {
    const auto sound = driver.track().sound();
    const auto found = findCrack(sound->data(), sound->selection().end(),
                                 platform::UserDefaults::standard().number("QMRepairSensitivity"),
                                 *QMTaskController::taskWithName("Search"));
    if (!found)
        throw Refusal{found.error().text};
    if (!*found)
        return "none";
    sound->setSelection(**found);
    return jsonText(QVariantList{qint64((*found)->start()), qint64((*found)->end())});
}

static const Lines lines = {
    {"find-click", "Selects the next click after the selection, as the repair centre does.", findClick},
};
