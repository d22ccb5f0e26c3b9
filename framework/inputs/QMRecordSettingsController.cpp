/*
 * Runs the sheet for one device. The form reads and writes values by key through DeviceSettings: a
 * new port, rate or turn length is passed on at once, while the channel map changes only in memory
 * until done() stores it. When the devices change, follow() takes over the new state of this one,
 * refills the lists and tells the form, or closes the sheet if the device is gone.
 */
#include "framework/inputs/QMRecordSettingsController.h"

#include "framework/inputs/QMDeviceDescription.h"
#include "framework/playback/QMDeviceWish.h"
#include "framework/playback/QMOutputDevice.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Settings.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QPushButton>
#include <algorithm>
#include <bit>

using platform::AudioDevice;
using platform::Devices;

/// The settings of the device itself, which a form shows and changes.
class QMRecordSettingsController::DeviceSettings : public platform::Settings {
public:
    // The parameter has been moved from by the time the map is made, hence this->device. This also
    // needs the member device to be declared before map.
    DeviceSettings(AudioDevice device, QMChannelMap::Direction direction, const QVariantList &channelMap) :
        device(std::move(device)),
        direction(direction),
        map(QMChannelMap::forDevice(this->device, direction, channelMap)) {}

    const QStringList &channels() const {
        return direction == QMChannelMap::Input ? device.inputs : device.outputs;
    }

    QVariant value(const QString &key) const override {
        if (const auto speaker = QMChannelMap::speakerNamed(key))
            return map.channels[*speaker];
        const QMDeviceWish wish = QMDeviceWish::forDevice(device, direction);
        if (key == "dataSource")
            return device.port;
        if (key == "rate")
            return wish.rate;
        if (key == "bufferSize")
            return qint64(wish.frames);
        // The filter drops empty texts: "Box" and "USB" give "Box / USB", but with an unknown
        // connection only "Box" remains.
        if (key == "nameAndType")
            return QStringList({device.name, portName(device)}).filter(QRegularExpression(".")).join(" / ");
        if (key == "connected")
            return device.isPlugged ? *device.isPlugged ? tr("Connected") : tr("Not connected") : QString();
        return key == "physFormat" ? formatText() : QVariant();
    }

    void setValue(const QString &key, const QVariant &value) override {
        QMDeviceWish wish = QMDeviceWish::forDevice(device, direction);
        if (const auto speaker = QMChannelMap::speakerNamed(key))
            map.channels[*speaker] = value.toInt();
        else if (key == "dataSource")
            QMErrorPresenter::presentFailure(Devices::shared().setPort(device.id, value.toString()));
        else if (key == "rate")
            wish.rate = value.toDouble();
        else if (key == "bufferSize")
            wish.frames = value.toLongLong();
        // The wish is stored only if the rate or length differs, so choosing a speaker or port
        // doesn't write it.
        if (wish != QMDeviceWish::forDevice(device, direction))
            wish.store(device, direction);
    }

    AudioDevice device;
    const QMChannelMap::Direction direction;
    QMChannelMap map;

private:
    /// Returns the format that the device really uses, whatever was asked for.
    QString formatText() const {
        const auto count = this->channels().size();
        const QString channels = count == 1 ? tr("1 channel") : tr("%1 channels").arg(count);
        const QString rate = tr("%1 Hz").arg(device.rate);
        // 0 bits are left out: "2 channels, 48000 Hz" instead of "2 channels, 24 bit, 48000 Hz".
        return device.bits == 0 ? tr("%1, %2").arg(channels, rate)
                                : tr("%1, %2 bit, %3").arg(channels, QString::number(device.bits), rate);
    }
};

QMRecordSettingsController::QMRecordSettingsController(const AudioDevice &device,
                                                       QMChannelMap::Direction direction,
                                                       const QVariantList &channelMap) :
    QMGenericModalController("DevicePanel"),
    _settings(std::make_unique<DeviceSettings>(device, direction, channelMap)) {
    form()->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->setText(tr("Done"));
    fillLists();
    bindTo(_settings.get());
    connect(&Devices::shared(), &Devices::changed, this, &QMRecordSettingsController::follow);
}

// Defined here because the unique_ptr needs the complete DeviceSettings, which the header only
// declares.
QMRecordSettingsController::~QMRecordSettingsController() = default;

QVariantList QMRecordSettingsController::channelMap() const { return _settings->map.list(); }

void QMRecordSettingsController::done(int answer) {
    // Stores the channels whatever the answer is, since the sheet has no way to discard changes.
    _settings->map.store(_settings->device, _settings->direction);
    QMGenericModalController::done(answer);
}

void QMRecordSettingsController::follow() {
    const auto device = deviceWithId(_settings->device.id);
    if (!device)
        return ok();
    // exchange() puts in the new state and returns the old one, so this ends here if nothing about
    // the device has changed. The map isn't touched, which keeps channels that were chosen but not
    // yet stored.
    if (std::exchange(_settings->device, *device) == *device)
        return;
    fillLists();
    Q_EMIT _settings->changed({});
}

/// Shows a list only if there is something to choose.
void QMRecordSettingsController::fillList(const char *name,
                                          const QList<std::pair<QString, QVariant>> &entries) {
    // The form needs a combo box with this name and a label for it, such as "rate" and
    // "rateLabel".
    auto *list = form()->findChild<QComboBox *>(name);
    list->clear();
    for (const auto &[text, value] : entries)
        list->addItem(text, value);
    list->setVisible(entries.size() > 1);
    form()->findChild<QWidget *>(name + QString("Label"))->setVisible(entries.size() > 1);
}

/// Returns a name for the user, such as "Front Left" for "FL".
static QString nameOf(const QString &channel, int index) {
    static const QMap<QString, const char *> speakers = {{"FL", "fl"}, {"FR", "fr"}, {"RL", "bl"},
                                                         {"RR", "br"}, {"FC", "c"},  {"LFE", "lfr"}};
    const QString number = QString::number(index + 1);
    // Such names tell the user no more than the number. Others follow it: an unknown "XY" at index
    // 2 becomes "3 - XY".
    if (channel.isEmpty() || channel == number || channel.startsWith("AUX"))
        return number;
    const char *speaker = speakers.value(channel);
    return number + " - " + (speaker ? QCoreApplication::translate("channels", speaker) : channel);
}

void QMRecordSettingsController::fillLists() {
    const AudioDevice &device = _settings->device;
    QList<std::pair<QString, QVariant>> entries;
    // The text counts channels from 1, but the value is the index from 0, as the map stores it.
    for (int i = 0; i < _settings->channels().size(); i++)
        entries.append({nameOf(_settings->channels()[i], i), i});
    for (const char *speaker : QMChannelMap::Speakers)
        fillList(speaker, entries);

    entries.clear();
    for (const QString &port : device.ports)
        entries.append({port, port});
    fillList("dataSource", entries);

    // "Automatic" has the value 0, which setValue() puts into the wish. If the device names no
    // rates, it is the only entry and the list is hidden.
    entries = {{tr("Automatic"), 0}};
    for (const double rate : device.rates)
        entries.append({tr("%1 Hz").arg(rate), rate});
    fillList("rate", entries);

    entries = {{tr("Automatic"), 0}};
    for (const int64_t frames : turnLengths(device.leastFrames, device.mostFrames))
        entries.append({tr("%1 frames").arg(frames), qint64(frames)});
    fillList("bufferSize", entries);
}

std::vector<int64_t> turnLengths(int64_t least, int64_t most) {
    least = std::max<int64_t>(least, 1);
    std::vector<int64_t> lengths = {least};
    // Adding 1 leads to a power above least even if least is one itself, and most is left to the
    // end, so no length comes twice: 64 and 512 give 64, 128, 256, 512, while 100 and 1000 give
    // 100, 128, 256, 512, 1000.
    for (auto next = int64_t(std::bit_ceil(uint64_t(least) + 1)); next < most; next *= 2)
        lengths.push_back(next);
    // If most isn't above least, as when both are 0, the result is the single length least.
    if (most > least)
        lengths.push_back(most);
    return lengths;
}

#include "moc_QMRecordSettingsController.cpp"
