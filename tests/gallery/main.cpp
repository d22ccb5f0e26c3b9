/// Opens the windows of the editor as they really are, so that one can look at them:
///
///     gallery [NAME...]         opens them, or only these
///     gallery --save FOLDER [NAME...]
///                               saves a picture of each: light, dark, and with long words; QT_SCALE_FACTOR=2
///                               makes them sharp
///     gallery --names [NAME...]
///                               lists what can have the focus and has no name for screen readers
#include "app/burning/QMBurningController.h"
#include "app/document/QMPasteOver.h"
#include "app/document/QMSoundQualityController.h"
#include "app/document/QMSoundSaveController.h"
#include "app/effects/Crossfades.h"
#include "app/effects/Fades.h"
#include "app/effects/QMAmplifyAction.h"
#include "app/effects/QMEchoAction.h"
#include "app/effects/QMNormalizeAction.h"
#include "app/effects/QMSoundTouchAction.h"
#include "app/effects/QMStereoAction.h"
#include "app/exports/SplitPanel.h"
#include "app/formats/QMAIFFFormat.h"
#include "app/formats/QMAIFFFormatController.h"
#include "app/shell/Plugs.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/controls/QMSoundLevelIndicator.h"
#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/dialogs/QMEditPresetsController.h"
#include "framework/dialogs/QMFormatController.h"
#include "framework/dialogs/VLPreferenceWindowController.h"
#include "framework/effects/QMEffectController.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskView.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Commands.h"
#include "platform/desktop/Strip.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"
#include "tests/gallery/Actions.h"
#include "tests/gallery/Analysis.h"
#include "tests/gallery/Batches.h"
#include "tests/gallery/Controls.h"
#include "tests/gallery/Filters.h"
#include "tests/gallery/Inputs.h"
#include "tests/gallery/Markers.h"
#include "tests/gallery/Names.h"
#include "tests/gallery/Planned.h"
#include "tests/gallery/Radio.h"
#include "tests/gallery/Recording.h"
#include "tests/gallery/Repair.h"
#include "tests/gallery/Scales.h"
#include "tests/gallery/Units.h"
#include "tests/gallery/Updates.h"
#include "tests/gallery/Waveforms.h"

#include <QApplication>
#include <QDir>
#include <QMainWindow>
#include <QMenu>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>
#include <QTranslator>
#include <cstdio>

namespace {

/// Makes every text as long as German ones are.
class LongWords : public QTranslator {
public:
    bool isEmpty() const override { return false; }
    QString translate(const char *, const char *text, const char *, int) const override {
        QString longer = text;
        qsizetype end = longer.size();
        while (end > 0 && !longer[end - 1].isLetter())
            --end;
        return end > 2 ? longer.insert(end, "sänderungen") : longer;
    }
};

const QVariantList presets = {
    QVariantMap{{"name", "Small Room"}, {"value", QVariantMap{{"level", 0.3}, {"delay", 40.0}}}},
    QVariantMap{{"name", "Canyon & Valley"}, {"value", QVariantMap{{"level", 0.6}, {"delay", 800.0}}}},
    QVariantMap{{"name", "Announcement in the hall of the central station"}, {"value", QVariantMap()}}};

/// The dialog of an effect, as it opens for a track.
template <class Action, auto... Arguments> QWidget *effect() {
    QMSettingsDialog *dialog = Action(Arguments...).makeController();
    if (auto *preview = qobject_cast<QMEffectController *>(dialog))
        preview->setTrack(QMTrack::trackForSound(QMSound::soundWithData(QMSoundData::silence({}, 88'200))));
    dialog->runNonmodal();
    return dialog;
}
constexpr auto echo = effect<QMEchoAction>;

QWidget *formatSettings(const QString &form) {
    auto *dialog = new QMFormatController(form);
    dialog->runNonmodal();
    return dialog;
}

QWidget *flacSettings() { return formatSettings("FLACSettings"); }
QWidget *oggSettings() { return formatSettings("OggSettings"); }
QWidget *audioFileSettings() { return formatSettings("AudioFileSettings"); }

QWidget *wmaSettings() {
    auto *dialog =
        new QMSettingsDialog("WMASettings", "QMWMADefaultSettings", {{"codec", 2}, {"bitrate", 128}});
    dialog->runNonmodal();
    return dialog;
}

QWidget *pasteOver() {
    auto *dialog = new QMPasteOverController;
    dialog->runNonmodal();
    return dialog;
}

QWidget *echoWithStrip() {
    platform::UserDefaults::standard().setValue("QMShowStrip", true);
    return echo();
}

QWidget *importRawData() {
    auto *dialog = new QMGenericModalController("ImportRawData");
    dialog->runNonmodal();
    return dialog;
}

QWidget *presetMenu() {
    platform::UserDefaults::standard().setValue("QMEchoSettings2", presets);
    QWidget *dialog = echo();
    QMenu *menu = nullptr;
    for (const auto *button : dialog->findChildren<QPushButton *>())
        menu = button->menu() ? button->menu() : menu;
    menu->popup(dialog->mapToGlobal(QPoint(80, 40)));
    return menu;
}

QWidget *savePreset() {
    QWidget *menu = presetMenu();
    menu->hide();
    menu->actions().at(5)->trigger();
    return QApplication::activePopupWidget();
}

QWidget *arrangeStrip() {
    auto *window = new QMainWindow;
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->resize(700, 400);
    window->show();
    const QList<std::pair<QString, QString>> choice = {
        {"Play", "Play"}, {"Sound", "Playback Position"}, {"Infos", "Infos"}, {"space", "Flexible Space"}};
    (new platform::Strip(window, {.items = {"Play", "Infos"}, .choice = choice, .key = "QMSoundTouchBar"},
                         {}))
        ->arrange();
    return QApplication::activeModalWidget();
}

QWidget *editPresets() {
    auto *dialog = new QMEditPresetsController;
    dialog->setSettings(presets);
    dialog->runNonmodal();
    return dialog;
}

QWidget *saveSound() {
    const auto track = QMTrack::trackForSound(QMSound::soundWithQuality(QMSoundQuality::defaultQuality()));
    const auto wave = QMSoundFormatManager::sharedInstance().formatForName("WAVE");
    auto *panel = new QMSoundSaveController({{track, track->duplicateTrack()}, {}, wave}, nullptr);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setWindowTitle("Save As");
    panel->setName("Concert in the town hall");
    panel->show();
    return panel;
}

QWidget *splitSound() {
    const auto track = QMTrack::trackForSound(QMSound::soundWithSilenceOfQuality({44100, 2, 2}, 441'000));
    auto *panel = new SplitPanel({{track}, {}, QMSoundFormatManager::sharedInstance().formatForName("WAVE")},
                                 {{"Overture", 0}, {"Aria", 500, 1}}, nullptr);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setName("Concert in the town hall");
    panel->show();
    return panel;
}

QWidget *burning() {
    static const auto document =
        QMSoundDocument::documentFromSound(QMSound::soundWithSilenceOfQuality({44100, 2, 2}, 441'000));
    auto *dialog = new QMBurningController(*document);
    dialog->runNonmodal();
    return dialog;
}

QWidget *sampleSettings() {
    auto *dialog = new QMAIFFFormatController("QMAIFFDefaultSettings", QMAIFFFormat().codecs());
    dialog->doSetSettings(QMAIFFFormat().settingsFromMetadata({}));
    dialog->runNonmodal();
    return dialog;
}

QWidget *documentSettings() {
    auto *dialog = new QMSettingsDialog("VelmoraProSettings", "QMVelmoraProDefaultSettings", {});
    dialog->doSetSettings({{"compatible", false}});
    dialog->runNonmodal();
    return dialog;
}

std::vector<std::unique_ptr<QMTaskView>> tasksShown;

QWidget *activity() {
    const QMTaskStatus tasks[] = {
        {.name = "Apply effect 'Echo'",
         .taskName = "Process sound",
         .progress = 0.4,
         .timeLeft = "12 seconds"},
        {.name = "Save /home/anna/Music/Recordings/2026/Concert in the town hall, second half.wav",
         .progress = 0.8,
         .timeLeft = "2 minutes",
         .paused = true,
         .file = "second half.wav"},
        {.name = "Normalize", .taskName = "Wait for previous tasks to finish...", .indeterminate = true}};
    tasksShown.clear();
    for (const QMTaskStatus &status : tasks) {
        tasksShown.push_back(QMConcreteTaskController::viewForTask(std::make_shared<QMTaskController>()));
        tasksShown.back()->show(status);
    }
    auto *level = new QMSoundLevelIndicator;
    level->setValue(18);
    tasksShown.push_back(
        QMConcreteTaskController::viewWithWidget(std::make_shared<QMTaskController>(), level));
    tasksShown.back()->show({.name = "Record 'Morning News'", .progress = 0.3, .timeLeft = "40 minutes"});
    for (QWidget *window : QApplication::topLevelWidgets())
        if (dynamic_cast<QMConcreteTaskController *>(window) && window->isVisible())
            return window;
    return nullptr;
}

QWidget *goTo() {
    auto *dialog = new QMSettingsDialog("GoToTimeWindow", {}, {{"location", 3682350}});
    dialog->runNonmodal();
    return dialog;
}

QWidget *changeQuality() {
    auto *dialog = new QMSoundQualityController;
    dialog->setChannels(2);
    dialog->runNonmodal();
    return dialog;
}

QWidget *alert() {
    QMErrorPresenter::showInfo({.message = "Crash recovery",
                                .description =
                                    "What had been recorded was recovered and placed into your trash bin:\n"
                                    "Recording 2026-12-31 23.59.54.wav",
                                .buttons = {"Open", "Not Now"}},
                               nullptr);
    return QApplication::activeModalWidget();
}

QWidget *preferences(const char *pane) {
    openStudio();
    platform::UserDefaults::standard().setValue("QMSelectedPrefsPane", pane);
    platform::perform({.command = "showWindow:"});
    QEventLoop untilVolumesHaveAnswered;
    QTimer::singleShot(200, &untilVolumesHaveAnswered, &QEventLoop::quit);
    untilVolumesHaveAnswered.exec();
    const auto windows = QApplication::topLevelWidgets();
    return *std::ranges::find_if(
        windows, [](QWidget *window) { return dynamic_cast<VLPreferenceWindowController *>(window); });
}

QWidget *updatesPreferences() {
    platform::UserDefaults::standard().setValue("QMLastCheckDateDisplay", "2026-12-31 20:11");
    platform::UserDefaults::standard().setValue("QMLastCheckStatus", "No new version available");
    return preferences("QMUpdatesPrefsPanel");
}

QWidget *streamPreferences() {
    tuneIn();
    QWidget *window = preferences("QMStreamsPrefsPanel");
    unfoldStations(window);
    return window;
}

QWidget *allPreferences() {
    QWidget *window = preferences("QMUnitsPrefsPanel");
    platform::perform({.command = "sortByCategory:"});
    return window;
}

const struct Exhibit {
    const char *name;
    QWidget *(*open)();
} exhibits[] = {{"EditPresets", editPresets},
                {"Amplify", effect<QMAmplifyAction>},
                {"Normalize", effect<QMNormalizeAction>},
                {"Echo", echo},
                {"SymmetricFade", effect<QMSymmetricFadeAction>},
                {"Ramp", effect<QMRampAction>},
                {"Crossfade", effect<QMCrossfadeAction>},
                {"Balance", effect<QMStereoAction, QMStereoAction::Balance>},
                {"PitchAndSpeed", effect<QMSoundTouchAction>},
                {"Equalizer3", equalizer3},
                {"Equalizer5", equalizer5},
                {"Equalizer10", equalizer10},
                {"RecordEqualizer", recordEqualizer},
                {"WhiteNoise", whiteNoise},
                {"MultibandNoise", multibandNoise},
                {"FrequencyBand", frequencyBand},
                {"DenoisingSettings", denoisingSettings},
                {"RepairCentre", repairCentre},
                {"TrimSilence", trimSilence},
                {"GenerateSimpleWaveform", simpleWaveform},
                {"GenerateComplexWaveform", complexWaveform},
                {"GenerateNoise", generateNoise},
                {"GenerateSilence", generateSilence},
                {"InsertSilence", insertSilence},
                {"TrackEffects", trackEffects},
                {"PlainUnitWindow", plainUnitWindow},
                {"UnitWindow", unitWindow},
                {"UnitRack", unitRack},
                {"EmptyRack", emptyRack},
                {"EchoWithStrip", echoWithStrip},
                {"PresetMenu", presetMenu},
                {"SavePreset", savePreset},
                {"ArrangeStrip", arrangeStrip},
                {"Activity", activity},
                {"Alert", alert},
                {"Controls", controls},
                {"GoTo", goTo},
                {"ChangeQuality", changeQuality},
                {"ImportRawData", importRawData},
                {"SampleSettings", sampleSettings},
                {"AudioFileSettings", audioFileSettings},
                {"FLACSettings", flacSettings},
                {"WMASettings", wmaSettings},
                {"VelmoraProSettings", documentSettings},
                {"OggSettings", oggSettings},
                {"Waveforms", waveforms},
                {"SoundWindow", soundWindow},
                {"Scales", scales},
                {"Axes", axes},
                {"Navigator", navigator},
                {"SaveSound", saveSound},
                {"SplitSound", splitSound},
                {"Burning", burning},
                {"MarkerPopover", markerPopover},
                {"MarkerPalette", markerPalette},
                {"ActionPalette", actionPalette},
                {"NoActions", noActions},
                {"EditMarker", editMarker},
                {"GenerateMarkers", generateMarkers},
                {"ModifyMarkers", modifyMarkers},
                {"Information", information},
                {"PasteOver", pasteOver},
                {"BatchActions", batchActions},
                {"BatchFiles", batchFiles},
                {"BatchInformation", batchInformation},
                {"BatchWarnings", batchWarnings},
                {"JoinFiles", joinFiles},
                {"NoFilesToJoin", noFilesToJoin},
                {"Statistics", statistics},
                {"SpectrumDialog", spectrumDialog},
                {"Spectrum", spectrum},
                {"SpectrumSettings", spectrumSettings},
                {"Sonogram", sonogram},
                {"SonogramSettings", sonogramSettings},
                {"SonogramPalettes", sonogramPalettes},
                {"Oscilloscope", [] { return liveWindow("oscilloscope:"); }},
                {"RealTimeSpectrum", [] { return liveWindow("realTimeSpectrum:"); }},
                {"MultibandAnalyzer", [] { return liveWindow("multibandRTA:"); }},
                {"RealTimeWaveform", [] { return liveWindow("showRTW:"); }},
                {"Waterfall", [] { return liveWindow("showWaterfall:"); }},
                {"WaterfallSettings", waterfallSettings},
                {"Recorder", recorder<'1'>},
                {"RecorderQuality", recorder<'2'>},
                {"RecorderSource", recorder<'3'>},
                {"RecorderFile", recorder<'4'>},
                {"RecorderTiming", recorder<'5'>},
                {"Scheduler", scheduler},
                {"EmptyScheduler", emptyScheduler},
                {"PlannedRecording", plannedRecording},
                {"RecordPanel", recordPanel},
                {"DeviceChooser", deviceChooser},
                {"ProgramChooser", programChooser},
                {"DevicePanel", devicePanel},
                {"DevicePanelOfMicrophone", devicePanelOfMicrophone},
                {"GeneralPreferences", [] { return preferences("QMAGeneralPrefsPanel"); }},
                {"SoundPreferences", [] { return preferences("QMBSoundPrefsPanel"); }},
                {"ColorPreferences", [] { return preferences("QMColorPrefsPanel"); }},
                {"StreamPreferences", streamPreferences},
                {"EditStation", editStation},
                {"TempFilesPreferences", [] { return preferences("QMTempFilesPrefPane"); }},
                {"UpdatesPreferences", updatesPreferences},
                {"UpdateProgress", updateProgress},
                {"CrashWindow", crashWindow},
                {"UnitsPreferences", [] { return preferences("QMUnitsPrefsPanel"); }},
                {"AdvancedPreferences", [] { return preferences("QMZAdvancedPrefsPanel"); }},
                {"AllPreferences", allPreferences}};

/// With what comes from the background, such as waveforms: it is taken when nothing moves any more.
QImage pictureOf(QWidget *window) {
    constexpr int Tries = 30, Milliseconds = 200;
    QImage last, picture = window->grab().toImage();
    for (int i = 0; i < Tries && picture != last; ++i) {
        QEventLoop moment;
        QTimer::singleShot(Milliseconds, &moment, &QEventLoop::quit);
        moment.exec();
        last = std::exchange(picture, window->grab().toImage());
    }
    return picture;
}

void closeAll() {
    for (QWidget *opened : QApplication::topLevelWidgets())
        opened->close();
    platform::UserDefaults::standard().setValue("QMShowStrip", {});
    QCoreApplication::processEvents();
}

/// Returns the exhibits with these names, or all of them if there are no names.
std::vector<Exhibit> chosen(const QStringList &names) {
    if (names.isEmpty())
        return {std::begin(exhibits), std::end(exhibits)};
    std::vector<Exhibit> chosen;
    for (const QString &name : names) {
        const auto found =
            std::ranges::find_if(exhibits, [&](const Exhibit &exhibit) { return name == exhibit.name; });
        if (found != std::end(exhibits))
            chosen.push_back(*found);
        else
            std::fprintf(stderr, "The table in tests/gallery/main.cpp has no \"%s\".\n", qPrintable(name));
    }
    return chosen;
}

void listNameless(const std::vector<Exhibit> &wanted) {
    for (const auto &[name, open] : wanted) {
        QWidget *window = open();
        QCoreApplication::processEvents();
        for (const QString &nameless : namelessIn(*window))
            std::printf("%s: %s\n", name, qPrintable(nameless));
        closeAll();
    }
}

void save(const QString &folder, const std::vector<Exhibit> &wanted) {
    const QPalette light = QApplication::palette();
    LongWords longWords;
    for (const QString look : {"light", "dark", "long"}) {
        QApplication::setPalette(look == "dark" ? platform::darkPalette() : light);
        if (look == "long")
            QCoreApplication::installTranslator(&longWords);
        for (const auto &[name, open] : wanted) {
            QWidget *window = open();
            pictureOf(window).save(QDir(folder).filePath(QString("%1-%2.png").arg(name, look)));
            closeAll();
        }
    }
}

/// Opens windows until the user has closed all of them.
void show(const std::vector<Exhibit> &wanted) {
    for (const Exhibit &exhibit : wanted)
        exhibit.open();
    if (!wanted.empty())
        QApplication::exec();
}

bool hasDisplay() {
    return std::ranges::any_of(std::array{"QT_QPA_PLATFORM", "WAYLAND_DISPLAY", "DISPLAY"},
                               qEnvironmentVariableIsSet);
}

} // namespace

int main(int argc, char **argv) {
    const QTemporaryDir settings; // the user's own stay as they are
    for (const char *folder : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(folder, settings.path().toUtf8());
    const bool canShow = hasDisplay();
    if (!canShow)
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QMVelmoraApplication application(argc, argv);
    if (QIcon::themeName().isEmpty()) { // there is no desktop that names its icons
        QIcon::setThemeSearchPaths({"/usr/share/icons"});
        QIcon::setThemeName("Adwaita");
    }
    loadPlugs();
    const QStringList arguments = QApplication::arguments().mid(1);
    const bool saves = arguments.value(0) == "--save", lists = arguments.value(0) == "--names";
    const std::vector<Exhibit> wanted = chosen(arguments.mid(saves ? 2 : lists ? 1 : 0));
    if (saves)
        save(arguments.value(1, "."), wanted);
    else if (lists)
        listNameless(wanted);
    else if (canShow)
        show(wanted);
    else
        std::fputs("There is no display. To save pictures, use: gallery --save FOLDER [NAME...]\n", stderr);
    tasksShown.clear();
    platform::finishBackground(1);
    return wanted.empty();
}
