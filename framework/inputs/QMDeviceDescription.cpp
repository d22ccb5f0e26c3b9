/*
 * Builds the entries that can be chosen as an input or output, and finds one again from the text
 * that settings keep. deviceList() starts with the default device; inputs also get other programs
 * and favourite stations if factories for them exist. A device yields one entry for each port, and
 * these share id and factory, so a summary alone can't tell them apart: deviceMatching() finds the
 * device, then portInUse() picks the port. defaultDevice() joins both steps. The pointers that a
 * search returns point into the caller's list.
 */
#include "framework/inputs/QMDeviceDescription.h"

#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/playback/QMOutputDevice.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <algorithm>

using platform::AudioDevice;
using platform::UserDefaults;
using Direction = QMDeviceDescription::Direction;

static QString tr(const char *text) { return QCoreApplication::translate("QMDeviceDescription", text); }

QString QMDeviceDescription::title() const {
    // If the id leads to a device, its name is added in brackets, otherwise the port; system
    // entries without a device stay bare. A device without ports has its own name as the source,
    // which the last line avoids showing twice.
    const auto device = deviceWithType(text("id"));
    const QString source = text("source");
    const QString more = device ? device->name : text("bold") == "1" ? QString() : text("port");
    return more.isEmpty() || more == source ? source : tr("%1 (%2)").arg(source, more);
}

QString QMDeviceDescription::summary() const {
    const QString id = text("id");
    return id.isEmpty() ? text("url") : id;
}

QMDeviceDescription QMDeviceDescription::systemDefault(Direction direction) {
    const bool isInput = direction == QMChannelMap::Input;
    return {{{"device", "Default Device"},
             {"port", tr("System")},
             {"source", isInput ? tr("Default Input") : tr("Default Output")},
             {"id", isInput ? "defaultInput" : "defaultOutput"},
             {"bold", "1"}},
            std::make_shared<QMSoundRecorderSourceFactory>(std::nullopt, direction)};
}

QMDeviceDescription QMDeviceDescription::forStation(const QVariantMap &station,
                                                    const std::shared_ptr<QMSoundSourceFactory> &factory) {
    QVariantMap values = {{"device", "Internet Stream"}, {"port", tr("Internet Stream")}, {"bold", "0"}};
    // Values set before this line are defaults that the station may replace, such as "port"; those
    // set after it win over the station's. A station with the id "defaultInput" and the url "u"
    // thus gets the id "u".
    values.insert(station);
    const QString url = station["url"].toString();
    values["id"] = url.isEmpty() ? "Internet Stream" : url;
    values["source"] = station["stream"];
    values.remove("sourceFactory");
    return {values, factory};
}

QString portName(const AudioDevice &device) {
    // The table is built only once, so it holds untranslated names, and tr() runs at each call.
    static const struct {
        const char *connection, *name;
    } names[] = {{"bluetooth", QT_TRANSLATE_NOOP("QMDeviceDescription", "Bluetooth")},
                 {"firewire", QT_TRANSLATE_NOOP("QMDeviceDescription", "FireWire")},
                 {"pci", QT_TRANSLATE_NOOP("QMDeviceDescription", "PCI")},
                 {"usb", QT_TRANSLATE_NOOP("QMDeviceDescription", "USB")}};
    for (const auto &[connection, name] : names)
        if (device.connection == connection)
            return tr(name);
    return {};
}

static void addDevice(const AudioDevice &device, Direction direction,
                      std::vector<QMDeviceDescription> &list) {
    const auto factory = std::make_shared<QMSoundRecorderSourceFactory>(device, direction);
    // Without ports, the device's name takes their place, so that it still gets one entry.
    for (const QString &source : device.ports.isEmpty() ? QStringList(device.name) : device.ports)
        list.push_back({{{"device", device.name},
                         {"port", portName(device)},
                         {"source", source},
                         {"id", typeOfDevice(device)},
                         {"bold", "0"}},
                        factory});
}

std::vector<QMDeviceDescription> deviceList(Direction direction) {
    const bool isInput = direction == QMChannelMap::Input;
    std::vector<QMDeviceDescription> list = {QMDeviceDescription::systemDefault(direction)};
    if (const auto programs = QMSoundSourceFactory::forPrograms; isInput && programs)
        list.push_back({{{"device", "System Virtual Device"},
                         {"port", tr("System")},
                         {"source", tr("Other Programs")},
                         {"id", "loopbackOutput"},
                         {"bold", "1"}},
                        programs});
    for (const AudioDevice &device : platform::Devices::shared().list())
        if (!(isInput ? device.inputs : device.outputs).isEmpty() && !device.id.contains("VelmoraVD_"))
            addDevice(device, direction, list);
    if (const auto stations = QMSoundSourceFactory::forStations; isInput && stations)
        for (const QVariant &station : UserDefaults::standard().value("QMFavoriteStreams").toList())
            list.push_back(QMDeviceDescription::forStation(station.toMap(), stations));
    return list;
}

/// Returns the port that the device uses, from several entries with the same id.
static const QMDeviceDescription *portInUse(const QMDeviceDescription &first,
                                            const std::vector<QMDeviceDescription> &list) {
    const auto device = deviceWithType(first.summary());
    // If the device is gone, or no entry has its current port, the first entry is the answer.
    for (const QMDeviceDescription &other : list)
        if (device && other.summary() == first.summary() && other.text("source") == device->port)
            return &other;
    return &first;
}

const QMDeviceDescription *deviceMatching(const QString &summary,
                                          const std::vector<QMDeviceDescription> &list) {
    const auto same = std::ranges::find(list, summary, &QMDeviceDescription::summary);
    if (same != list.end())
        return portInUse(*same, list);
    // Only the second line of the summary is compared, so "x\nbox\n2" still finds "x\nbox\n4".
    const QString id = summary.section('\n', 1, 1); // the device may have other channels now
    for (const QMDeviceDescription &other : list)
        if (!id.isEmpty() && other.summary().section('\n', 1, 1) == id)
            return portInUse(other, list);
    return nullptr;
}

QMDeviceDescription defaultDevice(Direction direction) {
    const bool isInput = direction == QMChannelMap::Input;
    const auto list = deviceList(direction);
    const auto *remembered = deviceMatching(
        UserDefaults::standard().string(isInput ? "QMInputDeviceSummary" : "QMOutputDeviceSummary"), list);
    // Returns a copy, because the list that holds the entry ends with this function.
    return remembered ? *remembered : QMDeviceDescription::systemDefault(direction);
}
