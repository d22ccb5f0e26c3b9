#pragma once

#include "platform/audio/units/UnitParameter.h"

#include <QObject>
#include <QSize>
#include <QTimer>
#include <QVariantList>
#include <QWindow>
#include <memory>
#include <vector>

class QMAUWrapper;
class QSocketNotifier;

namespace platform {
class UnitProcess;
}

/// A unit whose settings the user sees and changes. The unit and its view run in a process of their own. It
/// gets the sound that is played through it, so that its meters work. Use it on the main thread.
///
///     auto *open = new OpenUnit(wrapper, window);
///     connect(open, &OpenUnit::opened, …);          // now it has parameters, presets and a view
///     connect(open, &OpenUnit::settingsChanged, …); // wrapper->settings() are already the new ones
///     connect(open, &OpenUnit::failed, …);          // the user knows why: close the window
class OpenUnit : public QObject {
    Q_OBJECT
public:
    /// Starts to open the unit. It then emits opened() or failed().
    explicit OpenUnit(const std::shared_ptr<QMAUWrapper> &unit, QObject *parent = nullptr);
    ~OpenUnit() override;

    const std::shared_ptr<QMAUWrapper> &unit() const { return _unit; }
    bool isOpen() const { return _isOpen; }

    const std::vector<platform::UnitParameter> &parameters() const { return _parameters; }
    double value(int parameter) const { return _values.value(parameter).toDouble(); }
    void setValue(int parameter, double value);
    QString file(int parameter) const { return _values.value(parameter).toString(); }
    void setFile(int parameter, const QString &path);
    /// Applies settings, such as those of a preset. They are in the wrapper at once.
    void setSettings(const QVariantMap &settings);
    /// Returns the presets that came with the unit: {"name": …, "value": settings}.
    const QVariantList &factorySettings() const { return _factorySettings; }

    /// Returns whether the unit has a view of its own that can be embedded in a window.
    bool hasView() const { return _hasView; }
    /// Embeds that view in a native window, whose size must follow viewResized(). For a widget with
    /// Qt::WA_NativeWindow, pass winId().
    void showView(WId window);
    /// Call this before the window is destroyed.
    void hideView();

Q_SIGNALS:
    void opened();
    /// Emitted when the unit couldn't be opened, has ended or doesn't respond. The wrapper keeps its latest
    /// settings.
    void failed();
    /// Emitted when the unit or its view has changed a value, such as that of a meter, at most about 30 times
    /// per second. Not emitted by setValue().
    void valueChanged(int parameter);
    /// Emitted when the wrapper has new settings, whoever changed them. If the unit is in a rack, post
    /// QMTrack::EffectsChanged then.
    void settingsChanged();
    /// Emitted when the unit has applied the settings of setSettings() and added the missing ones.
    void settingsCompleted();
    /// Emitted with a size in pixels of the screen. Divide it by the widget's devicePixelRatioF().
    void viewResized(const QSize &size);
    /// Emitted when the view couldn't be shown, or has closed itself. Everything else still works.
    void viewClosed();

private:
    void open();
    void end();
    void change(QVariantMap message);
    void receive();
    void handleTimeout();
    void fail(const QString &message, const QString &reason = {});
    void take(const QVariantMap &message);
    void takeDescription(const QVariantMap &message);
    void takeValues(const QVariantList &values);
    void keep(const QVariantMap &params, bool hasOtherLatency = false);

    const std::shared_ptr<QMAUWrapper> _unit;
    std::shared_ptr<platform::UnitProcess> _process; ///< null before the unit is opened and after its end
    QSocketNotifier *_notifier = nullptr;
    QTimer _pulse;    ///< asks regularly whether the unit responds
    QTimer _patience; ///< runs while an answer is pending
    int _change = 0;  ///< the number of the latest change that was sent
    int _given = -1; ///< the number of the change that sent complete settings, until the unit has answered it
    bool _isOpen = false, _hasView = false;
    std::vector<platform::UnitParameter> _parameters;
    QVariantList _values; ///< numbers, and paths of files
    QVariantList _factorySettings;
};
