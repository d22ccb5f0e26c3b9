#include "tests/gallery/Units.h"

#include "app/document/QMSoundDocument.h"
#include "app/units/Effects.h"
#include "app/units/QMAUController.h"
#include "app/units/QMAURackController.h"
#include "app/units/QMAUWrapper.h"
#include "framework/model/QMTrack.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/system/UserDefaults.h"
#include "tests/gallery/Waveforms.h"
#include "tests/support/Samples.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QPushButton>
#include <QToolButton>

// Of the packages mda-lv2 and x42-plugins.
static constexpr auto Compressor = "http://gareus.org/oss/lv2/dpl#stereo";
static constexpr auto Delay = "http://drobilla.net/plugins/mda/Delay";

static std::shared_ptr<QMEffectUnit> unit(const char *uri) {
    platform::InstalledUnits::allWaiting();
    const auto installed = QMAudioUnitsHolder::holderForUri(uri);
    if (installed)
        return std::make_shared<QMAUWrapper>(*installed);
    return QMEffectUnitManager::sharedInstance().unit("Old Reverb", "Maker", {});
}

static std::shared_ptr<QMSoundDocument> document() {
    const auto voice = trackOf(speech()), band = trackOf(music());
    voice->setName("Interview");
    band->setName("Music");
    voice->setEffects({unit(Compressor), unit(Delay), unit("urn:none")});
    return QMSoundDocument::documentFromTracks({voice, band}, "Morning Show");
}

QWidget *trackEffects() {
    static std::shared_ptr<QMSoundDocument> shown;
    shown = document();
    shown->showWindow();
    QCoreApplication::processEvents();
    for (auto *button : shown->window()->findChildren<QToolButton *>())
        if (button->text() == "Effects 3" || button->text() == "Effectsänderungen 3")
            button->click();
    return shown->window();
}

/// Units open in the background.
static QWidget *opened(QMEffectController *dialog) {
    dialog->setTrack(document()->currentTrack());
    dialog->runNonmodal();
    QElapsedTimer timer;
    for (timer.start(); timer.elapsed() < 1500;)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
    return dialog;
}

/// Where it isn't installed, the rack shows what to do.
static QWidget *windowOf(const char *uri) {
    const auto installed = std::dynamic_pointer_cast<QMAUWrapper>(unit(uri));
    return installed ? opened(new QMAUController(installed)) : emptyRack();
}

QWidget *plainUnitWindow() { return windowOf(Delay); }
QWidget *unitWindow() { return windowOf(Compressor); }

QWidget *unitRack() {
    auto *dialog = new QMAURackController;
    dialog->doSetSettings({{"effects", QVariantList{entryOf(*unit(Delay)), entryOf(*unit(Compressor)),
                                                    entryOf(*unit("urn:none"))}}});
    return opened(dialog);
}

QWidget *emptyRack() { return opened(new QMAURackController); }
