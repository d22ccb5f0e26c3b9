#pragma once

#include "framework/inputs/QMDeviceDescription.h"

#include <QStandardItemModel>
#include <QWidget>
#include <optional>

class QTableView;

/// The list from which the user picks an input or an output. It follows devices that come and go, and keeps
/// what the user has chosen: while that is gone nothing is selected, and once it is back it is selected
/// again. Below is room for the settings of what is chosen.
class QMSoundDeviceController : public QWidget {
    Q_OBJECT
public:
    explicit QMSoundDeviceController(QWidget *parent = nullptr);

    /// Fills the list, and selects what the user has chosen last in any window.
    void setDirection(QMDeviceDescription::Direction direction);
    /// Selects one as the user would, but without a signal.
    void select(const QMDeviceDescription &description);

    /// What is selected; null while that is gone.
    const QMDeviceDescription *deviceDescription() const;
    /// Those that the user has made for it here. Empty: it has none of its own.
    QVariantMap deviceSettings() const;

Q_SIGNALS:
    /// The user has chosen another one.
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
    QWidget *_settingsView = nullptr; ///< of what is selected, if it has one
    bool _isSetting = false;          ///< the list changes, not the user's choice
};
