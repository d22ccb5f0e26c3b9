/*
 * Connects the editor with a unit that runs in this process. Sound lies in shared memory and is
 * processed in place, with two event descriptors to wake whichever side sleeps; everything else
 * travels as messages through a socket. The first message opens the unit and decides which loop
 * follows: work() processes sound as soon as it arrives, while show() advances in ticks and
 * reports changes. Either loop ends when the socket yields no more messages.
 */
#include "helpers/units/Session.h"

#include "helpers/units/UnitState.h"

#include <QDeadlineTimer>
#include <poll.h>
#include <stdexcept>
#include <sys/eventfd.h>
#include <sys/mman.h>

using platform::UnitBlocks;

static constexpr int Tick = 33; // in milliseconds

// The mapping is shared, so both processes see each other's writes. It isn't undone, so the
// reference stays valid as long as the process runs.
static UnitBlocks &blocksIn(int file) {
    void *const memory = mmap(nullptr, sizeof(UnitBlocks), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (memory == MAP_FAILED)
        throw std::runtime_error("No memory");
    return *static_cast<UnitBlocks *>(memory);
}

Session::Session(const Description &description, const platform::UnitFiles &files) :
    _description(description), _files(files), _blocks(blocksIn(files.sound)) {}

void Session::run() {
    const auto message = platform::receiveUnitMessage(_files.socket);
    if (!message)
        return;
    try {
        open(*message);
    } catch (const std::exception &error) {
        // A unit that can't be opened is reported, and the session ends without entering a loop.
        return tell({{"error", QString::fromUtf8(error.what())}});
    }
    while (_isShown ? show() : work()) {}
    _view.reset();
    _unit.reset();
}

void Session::open(const QVariantMap &message) {
    _isShown = message["shown"].toBool();
    _unit = std::make_unique<Unit>(_description, message["rate"].toDouble());
    _unit->setSettings(message["settings"].toMap());
    // The settings must be applied first, because the latency can depend on them.
    _latency = _unit->measuredLatency();
    QVariantMap answer = {{"latency", qlonglong(_latency)}};
    if (_isShown) {
        QVariantList parameters;
        for (const platform::UnitParameter &parameter : _unit->parameters())
            parameters.push_back(parameter.toMap());
        answer["parameters"] = parameters;
        answer["presets"] = presetsOf(_description);
        answer["hasView"] = View::isThereFor(_description);
        answer["settings"] = _unit->settings();
        answer["values"] = _told = _unit->values();
    }
    tell(answer);
}

void Session::tell(const QVariantMap &message) const { platform::sendUnitMessage(_files.socket, message); }

void Session::carryOut(const QVariantMap &message) {
    // A message without a number keeps the previous one. tellChanges() sends it back, which tells
    // the editor which of its changes a report already includes.
    _change = message.value("change", _change);
    if (message.contains("settings")) {
        _unit->setSettings(message["settings"].toMap());
        // With nothing remembered, each value counts as changed, so the next tellChanges() sends
        // the values again, even if they are the same.
        _told.clear();
    }
    // The pair is the parameter's index and its new value. A string is the path of a file,
    // anything else a number.
    if (const QVariantList value = message["value"].toList(); value.size() == 2) {
        const auto parameter = size_t(value[0].toLongLong());
        if (value[1].typeId() == QMetaType::QString)
            _unit->setFile(parameter, value[1].toString());
        else
            _unit->setValue(parameter, value[1].toDouble());
        _told.clear();
    }
    if (message.contains("window"))
        setView(static_cast<unsigned long>(message["window"].toLongLong()));
    // Messages are carried out in order, so the answer also shows that the earlier ones are done.
    if (message.contains("ask"))
        tell({{"answer", true}});
}

// Window 0 closes the view. The told size is forgotten, so that a new view reports its size even
// if it equals the old one.
void Session::setView(unsigned long window) {
    _view.reset();
    _toldSize = {};
    if (window == 0) {
        // Messages that the view sent are still waiting in the ports and reach the unit only with
        // a block. The changes must be told before "hidden".
        runBlocks(); // this may change the state of the unit
        tellChanges();
        return tell({{"hidden", true}});
    }
    try {
        _view = std::make_unique<View>(*_unit, window);
    } catch (const std::exception &) {
        tell({{"noView", true}});
    }
}

// Carries out at most one message. 0 milliseconds only looks, and -1 waits without limit. A
// timeout or a wake-up for sound returns true.
bool Session::listen(int milliseconds) {
    pollfd waited[] = {{_files.socket, POLLIN, 0}, {_files.toUnit, POLLIN, 0}};
    poll(waited, 2, milliseconds);
    if (waited[1].revents) {
        eventfd_t events;
        // Reading resets the event; otherwise each later poll would return at once.
        eventfd_read(_files.toUnit, &events);
    }
    if (!waited[0].revents)
        return true;
    const auto message = platform::receiveUnitMessage(_files.socket);
    if (message)
        carryOut(*message);
    return message.has_value();
}

void Session::runBlock() {
    _unit->run(_blocks.block(_blocks.finished));
    // The count rises after the block is complete, and before the flag is checked, so that an
    // editor about to sleep either sees the block or is woken. The exchange makes it one wake-up
    // for each sleep.
    _blocks.finished++;
    if (_blocks.editorSleeps.exchange(false))
        eventfd_write(_files.fromUnit, 1);
}

bool Session::work() {
    while (_blocks.waiting() > 0)
        runBlock();
    _blocks.unitSleeps = true;
    // The flag is set before looking for blocks again. A block that arrived in between makes the
    // wait 0 instead of being slept through.
    const bool goesOn = listen(_blocks.waiting() > 0 ? 0 : -1);
    _blocks.unitSleeps = false;
    return goesOn;
}

/// Sound that is played arrives in bursts, but is displayed evenly. If there is no sound, the unit gets
/// silence, because it may have messages for its view.
void Session::runBlocks() {
    if (_blocks.waiting() == 0) {
        float silence[UnitBlocks::Channels][UnitBlocks::Frames] = {};
        _unit->run(silence);
    }
    // Takes an eighth of the waiting blocks, rounded up: 20 blocks give 27 / 8 = 3, one block
    // gives 1, and none gives 0. The rest is left for the next ticks.
    for (uint32_t blocks = (_blocks.waiting() + 7) / 8; blocks > 0; blocks--)
        runBlock();
}

bool Session::show() {
    if (_view && !_view->idle()) {
        _view.reset();
        tell({{"noView", true}});
    }
    runBlocks();
    tellChanges();
    const QDeadlineTimer tick(Tick);
    // Messages are carried out as they come, but the next blocks wait until the tick is over.
    while (!tick.hasExpired())
        if (!listen(int(tick.remainingTime())))
            return false;
    return true;
}

// Sends what differs from the last report, or nothing. A meter that moves from 0.2 to 0.3 sends
// the values but not the settings; a moved control or a changed state sends the settings as well.
void Session::tellChanges() {
    const QVariantList values = _unit->values();
    QVariantMap message;
    bool hasChanged = _unit->takeStateChanged();
    for (qsizetype i = 0; i < values.size(); i++)
        hasChanged |= values[i] != _told.value(i) && !_unit->isMeter(size_t(i));
    if (values != _told)
        message["values"] = _told = values;
    if (hasChanged)
        message["settings"] = _unit->settings();
    // The exchange stores the new latency and returns the old one for the comparison.
    if (_unit->latencyNow() != std::exchange(_latency, _unit->latencyNow()))
        message["latency"] = qlonglong(_latency);
    if (_view && _view->size() != _toldSize) {
        _toldSize = _view->size();
        message["size"] = QVariantList{_toldSize.width(), _toldSize.height()};
    }
    if (message.isEmpty())
        return;
    message["change"] = _change;
    tell(message);
}
