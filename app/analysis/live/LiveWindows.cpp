#include "app/analysis/live/LiveWindows.h"

#include "app/analysis/live/LiveInput.h"
#include "app/analysis/live/QMOscilloscopeView.h"
#include "app/analysis/live/QMRTAView.h"
#include "app/analysis/live/QMRTWView.h"
#include "app/analysis/live/QMRealTimeSpectrumView.h"
#include "app/analysis/live/QMWaterfallController.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/base/FourChars.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/Forms.h"

#include <QLabel>
#include <cmath>

QMOscilloscope::QMOscilloscope() :
    QMRealTimeController("Oscilloscope", "QMOscilloscopeWindowFrame",
                         {{"stereo", false}, {"hscale", 20}, {"vscale", 1}}) {
    QList<std::pair<QString, int>> spans, gains;
    for (const int span : {2, 5, 10, 20, 50, 100})
        spans.emplaceBack(tr("%1 ms").arg(span), span);
    for (const int gain : {1, 2, 5, 10, 20, 50})
        gains.emplaceBack(tr("× %1").arg(gain), gain);
    fillList("hscale", spans);
    fillList("vscale", gains);
}

QMRealTimeSpectrum::QMRealTimeSpectrum() :
    QMRealTimeController("RealTimeSpectrum", "QMRTWindowFrame",
                         {{"stereo", false}, {"jump", 2}, {"size", 1024}, {"logScale", 1}, {"vscale", 0.8}}) {
    fillList("jump", {{tr("22 kHz"), 1}, {tr("11 kHz"), 2}, {tr("5.5 kHz"), 4}, {tr("2.8 kHz"), 8}});
    fillList("size", {{tr("Coarse"), 512}, {tr("Medium"), 1024}, {tr("Fine"), 2048}});
    fillList("logScale", {{tr("Decibels"), 1}, {tr("Linear"), 0}});
    auto *text = findChild<QLabel *>("vscaleText");
    text->setFixedWidth(text->fontMetrics().horizontalAdvance(tr("%1 dB").arg("000")));
    const auto showRange = [this](const QString &key) {
        if (key == "vscaleText")
            return;
        const double control = settings().value("vscale").toDouble();
        settings().setValue("vscaleText",
                            settings().value("logScale").toBool()
                                ? tr("%1 dB").arg(std::lround(spectrumRange(control)))
                                : tr("× %1").arg(platform::shownNumber(spectrumGain(control), 1)));
    };
    connect(&settings(), &platform::Settings::changed, this, showRange);
    showRange({});
}

QMRTA::QMRTA() :
    QMRealTimeController("RTA", "QMRTAWindowFrame", {{"bands", 30}, {"speed", 2}, {"vscale", 100}}) {
    fillList("bands", {{tr("Octaves"), 10}, {tr("Third octaves"), 30}});
    fillList("speed", {{tr("Slow"), 0}, {tr("Medium"), 1}, {tr("Fast"), 2}, {tr("Very fast"), 3}});
    fillList("vscale", {{tr("50 dB"), 50}, {tr("100 dB"), 100}});
}

QMRTWaveformInstance::QMRTWaveformInstance() :
    QMRealTimeController("RTW", "QMRTWWindowFrame", {{"speed", 2}}) {
    fillList(
        "speed",
        {{tr("10 columns a second"), 1}, {tr("20 columns a second"), 2}, {tr("40 columns a second"), 4}});
}

namespace {

/// Shows a window. It is created at the first call.
template <class Window> void showLive() {
    static QPointer<Window> window;
    if (!window) {
        window = new Window;
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, window, [] { delete window; });
    }
    window->showWindow();
}

class LiveCommands : public platform::CommandTarget {
public:
    /// Adds a command that shows the window, and its entry in the menu "Analysis".
    template <class Window> void add(const QString &command, const QString &title) {
        _commands.add(command, &LiveCommands::show<Window>);
        auto &application = QMVelmoraApplication::sharedInstance();
        application.delegate(command, this);
        application.createMenuItem(platform::fourChars("newr"), title, command, nullptr);
    }
    const platform::CommandTable &commands() const override { return _commands; }

private:
    template <class Window> void show() { showLive<Window>(); }

    platform::CommandTable _commands;
};

} // namespace

void loadLiveWindows() {
    using Texts = QMRealTimeController;
    static LiveCommands commands;
    commands.add<QMOscilloscope>("oscilloscope:", Texts::tr("Oscilloscope"));
    commands.add<QMRealTimeSpectrum>("realTimeSpectrum:", Texts::tr("Real-Time Spectrum"));
    commands.add<QMRTA>("multibandRTA:", Texts::tr("Multiband Analyzer"));
    commands.add<QMWaterfallController>("showWaterfall:", Texts::tr("Waterfall"));
    commands.add<QMRTWaveformInstance>("showRTW:", Texts::tr("Real-Time Waveform"));
    platform::addFormClass<LiveInput>("LiveInput");
    platform::addFormClass<QMOscilloscopeView>("QMOscilloscopeView");
    platform::addFormClass<QMRealTimeSpectrumView>("QMRealTimeSpectrumView");
    platform::addFormClass<QMRTAView>("QMRTAView");
    platform::addFormClass<QMRTWView>("QMRTWView");
}
