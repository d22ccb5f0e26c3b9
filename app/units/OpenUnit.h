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

/// A unit whose settings the user sees and changes. It runs in a process of its own, with its view, and hears
/// what is played through it, so that its meters move. For the main thread.
///
///     auto *open = new OpenUnit(wrapper, window);
///     connect(open, &OpenUnit::opened, …);          // now it has parameters, presets and a view
///     connect(open, &OpenUnit::settingsChanged, …); // wrapper->settings() are already the new ones
///     connect(open, &OpenUnit::failed, …);          // the user knows why: close the window
class OpenUnit : public QObject {
    Q_OBJECT
public:
    /// Begins to open it: opened() follows, or failed().
    explicit OpenUnit(const std::shared_ptr<QMAUWrapper> &unit, QObject *parent = nullptr);
    ~OpenUnit() override;

    const std::shared_ptr<QMAUWrapper> &unit() const { return _unit; }
    bool isOpen() const { return _isOpen; }

    const std::vector<platform::UnitParameter> &parameters() const { return _parameters; }
    double value(int parameter) const { return _values.value(parameter).toDouble(); }
    void setValue(int parameter, double value);
    QString file(int parameter) const { return _values.value(parameter).toString(); }
    void setFile(int parameter, const QString &path);
    /// Those of a preset, for one. The wrapper has them at once.
    void setSettings(const QVariantMap &settings);
    /// The presets that came with it: {"name": …, "value": settings}.
    const QVariantList &factorySettings() const { return _factorySettings; }

    /// Whether it has a view of its own that a window can hold.
    bool hasView() const { return _hasView; }
    /// Puts that view into a native window, whose size has to follow viewResized(). A widget has such a
    /// window with Qt::WA_NativeWindow: winId().
    void showView(WId window);
    /// Before that window goes.
    void hideView();

Q_SIGNALS:
    void opened();
    /// It couldn't be opened, has ended or hangs. The wrapper keeps the last settings.
    void failed();
    /// By its own view or by itself, also of a meter, some 30 times a second at most. Not by setValue.
    void valueChanged(int parameter);
    /// The wrapper has new ones, whoever changed them. Post QMTrack::EffectsChanged if it is in a rack.
    void settingsChanged();
    /// The wrapper has those again that setSettings gave it, with what they left out.
    void settingsCompleted();
    /// In pixels of the screen: divide by the widget's devicePixelRatioF().
    void viewResized(const QSize &size);
    /// The view could not be shown, or has closed itself. All else works.
    void viewClosed();

private:
    void open();
    void end();
    void change(QVariantMap message);
    void receive();
    void losePatience();
    void fail(const QString &message, const QString &reason = {});
    void take(const QVariantMap &message);
    void takeDescription(const QVariantMap &message);
    void takeValues(const QVariantList &values);
    void keep(const QVariantMap &params, bool hasOtherLatency = false);

    const std::shared_ptr<QMAUWrapper> _unit;
    std::shared_ptr<platform::UnitProcess> _process; ///< null: not yet, or not any more
    QSocketNotifier *_notifier = nullptr;
    QTimer _pulse;    ///< for asking whether it still answers
    QTimer _patience; ///< runs while it owes an answer
    int _change = 0;  ///< the number of the last one that it was asked for
    int _given = -1;  ///< the number of one that gave it settings, until it has answered with all of them
    bool _isOpen = false, _hasView = false;
    std::vector<platform::UnitParameter> _parameters;
    QVariantList _values; ///< numbers, and paths of files
    QVariantList _factorySettings;
};
