#pragma once

#include "framework/dialogs/VLPreferenceWindowController.h"
#include "platform/desktop/Commands.h"
#include "platform/events/Notifications.h"
#include "platform/system/Volumes.h"

#include <QTimer>
#include <map>

class QMNotificationView;
class QMSoundDeviceController;
class QMSoundRecorderDocument;
class QPushButton;
class QShortcut;

namespace platform {
class Binder;
class Settings;
} // namespace platform

/// The window of a recorder: a pane for each kind of settings, and below them the controls for recording.
class QMRecorderWindow : public VLPreferenceWindowController, public platform::CommandTarget {
    Q_OBJECT
public:
    explicit QMRecorderWindow(const std::shared_ptr<QMSoundRecorderDocument> &document);
    ~QMRecorderWindow() override;

    const platform::CommandTable &commands() const override;
    platform::CommandTarget *nextTarget() const override;
    bool validate(platform::CommandItem &item) override;

private:
    QMRecorderWindow(const std::shared_ptr<QMSoundRecorderDocument> &document, QWidget *form);
    template <class Widget> Widget *find(const char *name) const;
    void addPanes();
    void bind(const char *view, platform::Settings *settings);
    void prepareFixedView();
    void prepareRecordPane();
    void prepareQualityPane();
    void prepareSourcePane();
    void prepareFilePane();
    void prepareTimingPane();

    bool mayShow(const QString &pane);
    QString refusalOf(const QString &pane) const;
    void pressRecord();
    void addMarker();
    void orderForTab(const QWidget &pane);
    void followPane();
    void showTitle();
    void followSource(const platform::Notice &);
    void showState();
    void showFormat();
    void tellState();
    QString stateText();
    QString roomLeft();
    int64_t spaceOn(const QString &volume);

    const std::shared_ptr<QMSoundRecorderDocument> _document;
    const std::unique_ptr<QWidget> _form; ///< has the widgets that no pane shows yet
    QMNotificationView *_notification = nullptr;
    QMSoundDeviceController *_inputs = nullptr;
    QPushButton *_record = nullptr;
    QShortcut *_recordKey = nullptr;
    std::vector<platform::Binder *> _binders;
    QTimer _timer;

    struct Space {
        platform::VolumeAnswer answer = {};
        int64_t bytes = -1; ///< the latest answer; -1 until there is one
    };
    std::map<QString, Space> _spaces; ///< the free space of volumes, by their paths
};
