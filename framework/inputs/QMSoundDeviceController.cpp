#include "framework/inputs/QMSoundDeviceController.h"

#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Forms.h"

#include <QApplication>
#include <QHeaderView>
#include <QTableView>
#include <QVBoxLayout>

static void addFormClass() { platform::addFormClass<QMSoundDeviceController>("QMSoundDeviceController"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

QMSoundDeviceController::QMSoundDeviceController(QWidget *parent) : QWidget(parent) {
    platform::loadForm("DeviceChooser", this);
    layout()->setContentsMargins({});
    _table = findChild<QTableView *>("table");
    _table->setModel(&_model);
    _table->horizontalHeader()->hide();
    _table->verticalHeader()->hide();
    connect(_table->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](const QModelIndex &current) {
                if (!_isSetting && current.isValid())
                    take(current.row());
            });
    connect(&platform::Devices::shared(), &platform::Devices::changed, this,
            &QMSoundDeviceController::follow);
    connect(&platform::Appearance::shared(), &platform::Appearance::changed, this, [this] {
        for (int row = 0; row < _model.rowCount(); ++row)
            _model.item(row, 1)->setForeground(QApplication::palette().placeholderText());
    });
}

void QMSoundDeviceController::setDirection(QMDeviceDescription::Direction direction) {
    _direction = direction;
    _table->setAccessibleName(direction == QMChannelMap::Output ? tr("Playback Devices")
                                                                : tr("Recording Devices"));
    _devices = deviceList(direction);
    fill();
    select(defaultDevice(direction));
}

void QMSoundDeviceController::select(const QMDeviceDescription &description) {
    _chosen = description;
    selectChosen();
}

void QMSoundDeviceController::follow() {
    std::vector<QMDeviceDescription> devices = deviceList(_direction);
    if (devices == _devices)
        return;
    if (const QMDeviceDescription *selected = deviceDescription();
        selected && !deviceMatching(selected->summary(), devices))
        devices.push_back(*selected); // keeps its row, since the choice holds until the user changes it
    _devices = std::move(devices);
    fill();
    selectChosen();
    Q_EMIT listChanged();
}

static QStandardItem *makeItem(const QString &text, const QMDeviceDescription &device) {
    auto *item = new QStandardItem(text);
    item->setEditable(false);
    item->setEnabled(device.factory->canUseInstance(device));
    return item;
}

void QMSoundDeviceController::fill() {
    _isSetting = true;
    _model.clear();
    for (const QMDeviceDescription &device : _devices) {
        const bool isBold = device.text("bold") == "1";
        const bool saysMore = !isBold && device.text("device") != device.text("source") &&
                              device.text("device") != device.text("port");
        auto *source = makeItem(device.text("source"), device);
        QFont font = _table->font();
        font.setBold(isBold);
        source->setFont(font);
        auto *name = makeItem(saysMore ? device.text("device") : QString(), device);
        name->setForeground(QApplication::palette().placeholderText());
        auto *port = makeItem(device.text("port"), device);
        port->setTextAlignment(Qt::AlignRight | Qt::AlignVCenter);
        _model.appendRow({source, name, port});
    }
    _table->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
    _table->horizontalHeader()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    _table->horizontalHeader()->setSectionResizeMode(2, QHeaderView::ResizeToContents);
    _isSetting = false;
}

/// If the chosen entry isn't in the list exactly, selects the one with the same summary: for a device with
/// several ports, the one in use.
void QMSoundDeviceController::selectChosen() {
    const auto same = std::ranges::find(_devices, *_chosen);
    const auto *found = same == _devices.end() ? deviceMatching(_chosen->summary(), _devices) : &*same;
    _isSetting = true;
    if (found)
        _table->selectRow(int(found - _devices.data()));
    else
        _table->setCurrentIndex({});
    _isSetting = false;
    showSettings();
}

void QMSoundDeviceController::take(int row) {
    _chosen = _devices[size_t(row)];
    showSettings();
    Q_EMIT deviceChosen(*_chosen);
}

const QMDeviceDescription *QMSoundDeviceController::deviceDescription() const {
    const QModelIndex index = _table->currentIndex();
    return index.isValid() ? &_devices[size_t(index.row())] : nullptr;
}

QVariantMap QMSoundDeviceController::deviceSettings() const {
    const QMDeviceDescription *device = deviceDescription();
    return device ? device->factory->settings() : QVariantMap();
}

void QMSoundDeviceController::showSettings() {
    delete _settingsView;
    const QMDeviceDescription *device = deviceDescription();
    _settingsView = device ? device->factory->makeSettingsView() : nullptr;
    if (_settingsView)
        findChild<QHBoxLayout *>("settingsLayout")->addWidget(_settingsView, 0, Qt::AlignRight);
}

#include "moc_QMSoundDeviceController.cpp"
