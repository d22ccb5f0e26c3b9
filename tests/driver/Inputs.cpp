#include "framework/inputs/QMRecorderSource.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/system/UserDefaults.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <thread>

static QString row(bool isChosen, const QString &name, const QString &id) {
    return QString(" %1 %2  %3\n").arg(isChosen ? "*" : " ", name.leftJustified(32), jsonText(id));
}

static QString listInputs(Driver &, Words &) {
    const auto chosen = defaultDevice(QMChannelMap::Input);
    const QString program = platform::UserDefaults::standard().string("QMSystemRecordingSettings");
    QString text;
    for (const QMDeviceDescription &device : deviceList(QMChannelMap::Input)) {
        text += row(device == chosen, device.text("source"), device.summary());
        if (device.factory == QMSoundSourceFactory::forPrograms)
            for (const platform::AudioProgram &each : platform::Devices::shared().programs())
                text += row(each.id == program, "    " + each.name, each.id);
    }
    return text.chopped(1);
}

static QString listen(Driver &, Words &words) {
    const qint64 seconds = words.number("Seconds");
    const auto device = defaultDevice(QMChannelMap::Input);
    const auto source = device.factory->sourceForDescription(device);
    if (const auto started = source->setRunningState(true); !started)
        throw Refusal{started.error().text};
    QVariantList levels = {0.0, 0.0};
    QElapsedTimer time;
    for (time.start(); time.elapsed() < seconds * 1000;) {
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        for (int side = 0; side < 2; side++)
            levels[side] = std::max(levels[side].toDouble(), double(source->level(side)));
    }
    return jsonText(QVariantMap{{"levels", levels},
                                {"clipped", source->isClipped(0) || source->isClipped(1)},
                                {"quality", source->hardwareQuality()}});
}

static const Lines lines = {
    {"inputs",
     "Lists what can be recorded. \"default QMInputDeviceSummary ID\" chooses one, and \"default "
     "QMSystemRecordingSettings ID\" one of the other programs.",
     listInputs},
    {"listen SECONDS", "Answers the highest levels of the chosen input, of 25, and its quality.", listen},
};
