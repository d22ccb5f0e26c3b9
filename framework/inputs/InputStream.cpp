/*
 * Shares one open stream per input device among its listeners. openInput() returns an InputStream,
 * which owns a Listener and connects it by a Wire to the SharedInput of the device. The device's
 * thread brings a turn to SharedInput, which passes it through the published wires, and each
 * Listener adapts the position before calling its callback. The main thread changes the
 * connections, and cutting a wire waits for the device's thread.
 */
#include "framework/inputs/InputStream.h"

#include "framework/playback/QMDeviceWish.h"
#include "framework/playback/QMOutputDevice.h"
#include "platform/audio/StreamPosition.h"
#include "platform/events/Notifications.h"
#include "platform/events/Published.h"

#include <QHash>
#include <thread>

using platform::AudioRoute;
using platform::AudioStream;
using platform::AudioTurn;
using platform::Devices;
using platform::Notice;
using platform::Result;

namespace {

/// A listener with its position. Each device that it uses in turn counts frames anew.
struct Listener {
    const AudioStream::Turn turn;
    platform::StreamPosition position;

    // The turn is a copy because its position is replaced, while other listeners of the device
    // still need the original one.
    void take(AudioTurn next) {
        next.position = position.of(next.position, next.frames, next.rate, next.captured);
        turn(next);
    }
};

/// The connection from a device to a listener. The main thread cuts it, possibly before the device's thread
/// notices.
class Wire {
public:
    explicit Wire(Listener &listener) : _listener(&listener) {}

    void take(const AudioTurn &turn) {
        // Set before the pointer is read: either this thread finds null, or cut() sees that it is
        // busy and waits.
        _isBusy = true;
        if (Listener *listener = _listener)
            listener->take(turn);
        _isBusy = false;
    }
    /// Waits until the device's thread has left the listener.
    void cut() {
        // Cleared before waiting, so that a turn which begins meanwhile skips the listener. A
        // listener's callback must not cut its own wire, as the loop would then wait for itself.
        _listener = nullptr;
        while (_isBusy)
            std::this_thread::yield();
    }
    /// Call this only while there are no turns.
    void restart() {
        if (Listener *listener = _listener)
            listener->position.change();
    }

private:
    std::atomic<Listener *> _listener;
    std::atomic<bool> _isBusy = false;
};

/// A device with at least one listener.
class SharedInput : public QObject {
public:
    static Result<std::shared_ptr<SharedInput>> of(const QString &id) {
        // The weak pointers don't keep a device open; the InputStreams do. An expired entry is
        // replaced at the next opening.
        static QHash<QString, std::weak_ptr<SharedInput>> all;
        if (auto known = all[id].lock())
            return known;
        const auto input = std::make_shared<SharedInput>(id);
        // An input that can't be opened isn't entered, so the next call tries again.
        if (const Result<> opened = input->open(); !opened)
            return opened.error();
        all[id] = input;
        return input;
    }

    explicit SharedInput(const QString &id) : id(id), _published(std::make_unique<const Wires>()) {
        platform::Notifications::observe(this, DeviceSettingsChanged, nullptr, &SharedInput::followWish);
        connect(&Devices::shared(), &Devices::changed, this, &SharedInput::openAgain);
    }
    /// The stream is destroyed before the members that its turns use.
    ~SharedInput() override { _stream.reset(); }

    const QString id;
    AudioRoute current() const { return _stream ? _stream->current() : AudioRoute(); }

    std::shared_ptr<Wire> add(Listener &listener) {
        _wires.push_back(std::make_shared<Wire>(listener));
        publish();
        return _wires.back();
    }
    void remove(const std::shared_ptr<Wire> &wire) {
        // After this the listener may be destroyed, even if the device's thread still goes through
        // an earlier list that contains the wire.
        wire->cut();
        std::erase(_wires, wire);
        publish();
    }

private:
    using Wires = std::vector<std::shared_ptr<Wire>>;

    // Publishes a copy, so the main thread can change _wires while the device's thread reads the
    // list.
    void publish() { _published.publish(std::make_unique<const Wires>(_wires)); }

    Result<> open() {
        const auto device = deviceWithId(id);
        // Without a known device the wish is a default one, and opening is tried all the same.
        _wish = device ? QMDeviceWish::forDevice(*device, QMChannelMap::Input) : QMDeviceWish();
        auto stream = Devices::shared().open({.input = id, .rate = _wish.rate, .frames = _wish.frames},
                                             [this](const AudioTurn &turn) { take(turn); });
        if (!stream)
            return stream.error();
        _stream = std::move(*stream);
        return {};
    }

    void followWish(const Notice &) {
        const auto device = deviceWithId(id);
        // The notice isn't examined, so this comparison keeps the stream from being interrupted
        // when the wish is the same.
        if (!device || QMDeviceWish::forDevice(*device, QMChannelMap::Input) == _wish)
            return;
        // The stream must go first: openAgain() does nothing while there is one, and restarting
        // the wires requires that no turns arrive.
        _stream.reset();
        openAgain();
    }

    void openAgain() {
        if (_stream)
            return;
        for (const auto &wire : _wires)
            wire->restart();
        (void)open(); // or later, when there is a device
    }

    /// Called by the device's thread.
    void take(const AudioTurn &turn) {
        _published.read([&](const Wires &wires) {
            for (const auto &wire : wires)
                wire->take(turn);
        });
    }

    QMDeviceWish _wish;
    Wires _wires;
    platform::Published<Wires> _published;
    std::unique_ptr<AudioStream> _stream;
};

/// The stream object that a listener owns.
class InputStream : public QObject, public AudioStream {
public:
    // Relies on the order of the members: the listener must be complete before add(), since turns
    // may arrive from then on.
    InputStream(std::shared_ptr<SharedInput> input, Turn turn) :
        _listener{std::move(turn), {}}, _input(std::move(input)), _wire(_input->add(_listener)) {}
    ~InputStream() override { _input->remove(_wire); }

    void followDefault() {
        connect(&Devices::shared(), &Devices::changed, this, [this] {
            const QString id = Devices::shared().defaultInput();
            // Without a default input, or if the new one can't be opened, the listener stays with
            // its present device.
            if (id.isEmpty() || id == _input->id)
                return;
            if (const auto input = SharedInput::of(id))
                moveTo(*input);
        });
    }

    AudioRoute current() const override { return _input->current(); }

private:
    // The order matters: once remove() returns, the old device's thread has left the listener, so
    // its position can be changed before another thread begins to use it. The wire must also be
    // removed from the input that it belongs to, before _input is replaced.
    void moveTo(const std::shared_ptr<SharedInput> &input) {
        _input->remove(_wire);
        _listener.position.change();
        _input = input;
        _wire = _input->add(_listener);
    }

    Listener _listener;
    std::shared_ptr<SharedInput> _input;
    std::shared_ptr<Wire> _wire;
};

} // namespace

Result<std::unique_ptr<AudioStream>> openInput(const QString &id, AudioStream::Turn turn) {
    const bool isDefault = id == AudioRoute::Default;
    // The default is resolved to an actual id, so its listeners share the stream with those that
    // named the same device.
    const auto input = SharedInput::of(isDefault ? Devices::shared().defaultInput() : id);
    if (!input)
        return input.error();
    auto stream = std::make_unique<InputStream>(*input, std::move(turn));
    if (isDefault)
        stream->followDefault();
    return stream;
}
