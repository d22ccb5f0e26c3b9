/*
 * Runs an effect unit in a process of its own and exchanges maps with it over a socket. open()
 * sends the settings, the first answer goes to takeDescription(), and later ones bring values,
 * settings, latency and news of the view through take(). Changes are numbered, so that answers
 * from before the latest one can be recognised. The wrapper holds the settings that count, and
 * keep() is where changes reach it while the unit is open. Failures go through fail(), which ends
 * the process before it tells anyone.
 */
#include "app/units/OpenUnit.h"

#include "app/units/QMAUWrapper.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/audio/units/UnitProcess.h"
#include "platform/desktop/ForeignWindows.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QSocketNotifier>

using platform::UnitProcess;

// Times in milliseconds:
static constexpr int OpeningTime = 20'000;
// A unit that stops answering is asked within 2 seconds and given up 10 seconds later, so after
// about 12 seconds at most.
static constexpr int Pulse = 2'000, AnswerTime = 10'000;
static constexpr int HidingTime = 500;

OpenUnit::OpenUnit(const std::shared_ptr<QMAUWrapper> &unit, QObject *parent) : QObject(parent), _unit(unit) {
    _patience.setSingleShot(true);
    connect(&_patience, &QTimer::timeout, this, &OpenUnit::handleTimeout);
    connect(&_pulse, &QTimer::timeout, this, [this] {
        // Asks again only when no answer is pending. Otherwise each pulse would restart the 10
        // seconds after 2, and they would never run out.
        if (!_patience.isActive() && _process->send({{"ask", true}}))
            _patience.start(AnswerTime);
    });
    // Opens the unit later, so that the caller can connect to the signals first.
    QTimer::singleShot(0, this, &OpenUnit::open);
}

OpenUnit::~OpenUnit() {
    // The wrapper still gets the latest settings, but listeners may be in their destructors.
    blockSignals(true);
    // Must come before end(), which drops the process that hideView() talks to.
    hideView();
    end();
}

// Can run twice, from fail() and later from the destructor. By then the notifier and the process
// are null, and the other steps can be repeated.
void OpenUnit::end() {
    _unit->setListener(nullptr);
    _patience.stop();
    _pulse.stop();
    if (_notifier) { // deleted later, because the call may come from its signal
        _notifier->setEnabled(false);
        _notifier->deleteLater();
    }
    _notifier = nullptr;
    _process.reset();
}

void OpenUnit::open() {
    const auto process = UnitProcess::start(_unit->holder().uri);
    if (!process)
        return fail(tr("The effect unit %1 could not be loaded."), process.error().text);
    _process = *process;
    _notifier = new QSocketNotifier(_process->socket(), QSocketNotifier::Read, this);
    connect(_notifier, &QSocketNotifier::activated, this, &OpenUnit::receive);
    _process->send({{"rate", 48000.0}, {"shown", true}, {"settings", _unit->settings()["params"]}});
    _patience.start(OpeningTime);
}

// A socket also becomes readable when its other side is closed, so finding no message here can
// mean that the process has ended.
void OpenUnit::receive() {
    if (const auto message = _process->receive(0))
        take(*message);
    else if (_process->hangs())
        handleTimeout();
    else
        fail(_isOpen ? tr("The effect unit %1 has crashed.") : tr("The effect unit %1 could not be loaded."));
}

/// Called when an answer is late. It may have arrived while this program was busy itself.
void OpenUnit::handleTimeout() {
    if (const auto message = _process->receive(0))
        return take(*message);
    fail(_isOpen ? tr("The effect unit %1 doesn't respond any more.")
                 : tr("The effect unit %1 could not be loaded."));
}

// end() comes first, so that no timer or notifier calls back while the message is shown. The
// signal comes last, because a listener may delete this object.
void OpenUnit::fail(const QString &message, const QString &reason) {
    end();
    QMErrorPresenter::showMessage(message.arg(_unit->name()), reason);
    Q_EMIT failed();
}

void OpenUnit::take(const QVariantMap &message) {
    // Any message shows that the unit is alive, so it ends the wait, whatever it contains.
    _patience.stop();
    if (!_isOpen)
        return takeDescription(message);
    // Ignores values from before the latest change, because newer ones will follow.
    const bool isNews = message.value("change", _change).toInt() == _change;
    const QPointer self = this; // a listener may delete this object
    if (isNews && message.contains("values"))
        takeValues(message["values"].toList());
    const bool hasSettings = isNews && message.contains("settings");
    // Unlike values and settings, the latency is taken even from a message that answers an older
    // change.
    const bool hasOtherLatency = message.contains("latency");
    // Comes before keep(), because listeners to its signals may look at the wrapper and should
    // find the new revision.
    if (self && hasOtherLatency)
        _unit->addRevision();
    // If just the latency is new, the present settings are passed again, and the flag makes keep()
    // emit settingsChanged() although they are equal.
    if (self && (hasSettings || hasOtherLatency))
        keep(hasSettings ? message["settings"].toMap() : _unit->settings()["params"].toMap(),
             hasOtherLatency);
    if (const QVariantList size = message["size"].toList(); self && size.size() == 2)
        Q_EMIT viewResized({size[0].toInt(), size[1].toInt()});
    if (self && message.contains("noView"))
        Q_EMIT viewClosed();
}

void OpenUnit::takeDescription(const QVariantMap &message) {
    if (message.contains("error"))
        return fail(tr("The effect unit %1 could not be loaded."), message["error"].toString());
    for (const QVariant &parameter : message["parameters"].toList())
        _parameters.push_back(platform::UnitParameter::fromMap(parameter.toMap()));
    _factorySettings = message["presets"].toList();
    // Wraps the value of each preset in "params", the form that setSettings() reads.
    for (QVariant &preset : _factorySettings) {
        QVariantMap entry = preset.toMap();
        entry["value"] = QVariantMap{{"params", entry["value"]}};
        preset = entry;
    }
    _values = message["values"].toList();
    _hasView = message["hasView"].toBool() && platform::canHoldForeignWindows();
    _unit->setSettings({{"params", message["settings"]}}); // the same settings, with the missing ones added
    _unit->setListener(_process);
    _pulse.start(Pulse);
    // Set before the signal, because setValue() and hideView() do nothing until then and listeners
    // may call them at once.
    _isOpen = true;
    Q_EMIT opened();
}

// Stores the new values before emitting, so a listener that calls value() gets the new one. Beyond
// the end of the old list, before.value() is invalid, so added values count as changed.
void OpenUnit::takeValues(const QVariantList &values) {
    const QVariantList before = std::exchange(_values, values);
    const QPointer self = this;
    for (int i = 0; self && i < int(values.size()); i++)
        if (values[i] != before.value(i))
            Q_EMIT valueChanged(i);
}

void OpenUnit::keep(const QVariantMap &params, bool hasOtherLatency) {
    const QVariantMap settings = {{"params", params}};
    // Example: setSettings() sends change 5 and sets _given to 5. An answer that arrives while
    // _change is still 5 completes it. If setValue() has sent change 6 meanwhile, its own keep()
    // clears _given, and nothing is reported as completed.
    const bool completes = std::exchange(_given, -1) == _change;
    if (settings == _unit->settings() && !hasOtherLatency)
        return;
    _unit->setSettings(settings);
    if (completes)
        Q_EMIT settingsCompleted();
    Q_EMIT settingsChanged();
}

// Once changes 1 and 2 are sent, take() ignores the values and settings of an answer numbered 1,
// which would turn the control back for a moment. Messages without a number count as current.
void OpenUnit::change(QVariantMap message) {
    message["change"] = ++_change;
    _process->send(message);
}

void OpenUnit::setValue(int parameter, double value) {
    if (!_isOpen || !_process || parameter < 0 || parameter >= int(_parameters.size()))
        return;
    // 0.1 becomes about 0.1000000015. The value that the unit sends back then compares equal in
    // takeValues(), which emits no valueChanged() for it.
    value = double(float(value)); // rounded as in the unit
    _values[parameter] = value;
    change({{"value", QVariantList{parameter, value}}});
    // A trigger is sent to the unit but has no place in the settings.
    if (_parameters[size_t(parameter)].kind == platform::UnitParameter::Kind::Trigger)
        return;
    // These maps are copies, so the changed values have to be put back into params, and params
    // into the wrapper by keep().
    QVariantMap params = _unit->settings()["params"].toMap();
    QVariantMap values = params["values"].toMap();
    values[_parameters[size_t(parameter)].symbol] = value;
    params["values"] = values;
    keep(params);
}

// Doesn't change the wrapper, unlike setValue(): its settings follow when the unit sends them.
// Before the unit is open, _values is empty, so the range check refuses every index.
void OpenUnit::setFile(int parameter, const QString &path) {
    if (!_process || parameter < 0 || parameter >= _values.size())
        return;
    _values[parameter] = path;
    change({{"value", QVariantList{parameter, path}}});
}

// Also works without a process: the wrapper gets the settings, and open() reads them from there if
// it is still to come. _given is cleared first so that this keep() doesn't count as the unit's
// answer, and is set last because change() raises the number.
void OpenUnit::setSettings(const QVariantMap &settings) {
    _given = -1;
    keep(settings["params"].toMap());
    if (!_process)
        return;
    change({{"settings", _unit->settings()["params"]}});
    _given = _change;
}

// The long wait also holds back the pulse, which asks nothing while _patience runs.
void OpenUnit::showView(WId window) {
    if (!_process || !_hasView)
        return;
    platform::keepKeys(window);
    _process->send({{"window", qulonglong(window)}});
    _patience.start(OpeningTime); // the unit doesn't answer while it creates the view
}

void OpenUnit::hideView() {
    if (!_process || !_isOpen || !_process->send({{"window", 0}}))
        return;
    // One deadline for all messages: if the first takes 200 ms, the next gets the remaining 300.
    const QDeadlineTimer end(HidingTime);
    const QPointer self = this;
    // Messages that arrive before "hidden" still go through take(), so late settings reach the
    // wrapper. That can also fail and reset the process, or let a listener delete this object, so
    // both are checked each time.
    while (self && _process) {
        const auto message = _process->receive(int(end.remainingTime()));
        if (!message || message->contains("hidden"))
            return;
        take(*message);
    }
}

#include "moc_OpenUnit.cpp"
