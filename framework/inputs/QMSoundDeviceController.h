#pragma once

#include "framework/inputs/QMDeviceDescription.h"

#include <QStandardItemModel>
#include <QWidget>
#include <optional>

class QTableView;

/// The list from which the user chooses an input or an output. It is updated when devices appear or
/// disappear, but the selected one keeps its row while it is missing. Below the list is room for the settings
/// of the selected device.
class QMSoundDeviceController : public QWidget {
    Q_OBJECT
public:
    explicit QMSoundDeviceController(QWidget *parent = nullptr);

    /// Fills the list, and selects the user's last choice in any window.
    void setDirection(QMDeviceDescription::Direction direction);
    /// Selects an entry as the user would, but without emitting a signal. If it is missing, nothing is
    /// selected until it appears.
    void select(const QMDeviceDescription &description);

    /// Returns the selected entry, or null if there is none.
    const QMDeviceDescription *deviceDescription() const;
    /// Returns the settings that the user has made here, or an empty map if the device has none of its own.
    QVariantMap deviceSettings() const;

Q_SIGNALS:
    /// Emitted when the user has chosen another entry.
    void deviceChosen(const QMDeviceDescription &description);
    void listChanged();

private:
    void follow();
    void fill();
    void selectChosen();
    void take(int row);
    void showSettings();

    QMDeviceDescription::Direction _direction = QMChannelMap::Input;
    std::vector<QMDeviceDescription> _devices;
    std::optional<QMDeviceDescription> _chosen;
    QStandardItemModel _model;
    QTableView *_table;
    QWidget *_settingsView = nullptr; ///< for the selected entry; null if it has none
    bool _isSetting = false;          ///< the selection changes because of the list, and not by the user
};
