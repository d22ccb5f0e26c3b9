#pragma once

#include "helpers/units/Description.h"
#include "helpers/units/MessagePort.h"

#include <QByteArray>
#include <QVariantMap>
#include <functional>
#include <lv2/worker/worker.h>

/// A running unit. Everything happens on one thread. Work that the unit would do in the background, such as
/// loading a file, is done at once, so that its output is always the same.
class Unit {
public:
    /// Throws a std::runtime_error that says what is missing.
    Unit(const Description &description, double rate);
    ~Unit();
    Unit(const Unit &) = delete;

    using Block = float (*)[512];
    static constexpr uint32_t Frames = 512;
    /// Changes a block in place. It has as many channels as the unit has inputs or outputs, whichever is
    /// more.
    void run(Block block);

    /// Measures the latency with the present settings. Afterwards the unit begins anew.
    int64_t measuredLatency();
    /// Returns the latency that the unit reported with its last block.
    int64_t latencyNow() const;

    /// Returns one parameter for each control port, followed by the files.
    const std::vector<platform::UnitParameter> &parameters() const { return _parameters; }
    double value(size_t parameter) const;
    void setValue(size_t parameter, double value);
    bool isMeter(size_t parameter) const {
        return _parameters[parameter].kind == platform::UnitParameter::Kind::Output;
    }
    /// Returns the values of all parameters: numbers, and paths of files.
    QVariantList values() const;
    void setFile(size_t parameter, const QString &path);

    /// Returns the settings in the form in which documents store them: the exact values, and the additional
    /// state of the unit as LV2 text.
    QVariantMap settings();
    /// Applies settings. Missing ones get their initial values.
    void setSettings(const QVariantMap &settings);
    /// Returns whether the additional state may have changed since the last call.
    bool takeStateChanged() { return std::exchange(_stateChanged, false); }

    // The following functions are for the unit's view.
    LilvInstance *instance() const { return _instance; }
    const Description &description() const { return _description; }
    double rate() const { return _rate; }
    std::optional<uint32_t> portOf(size_t parameter) const;
    std::optional<size_t> parameterOf(uint32_t port) const;
    std::optional<uint32_t> portNamed(const char *symbol) const;
    /// Passes a message of the view to a port with the next block.
    void sendEvent(uint32_t port, const LV2_Atom *atom);
    std::function<void(uint32_t port, const LV2_Atom *atom)> onEvent;

private:
    struct Port {
        Description::Port description;
        float value = 0;
        std::vector<float> samples;
        std::optional<MessagePort> messages = {}; ///< has a value if the port is for messages
    };

    class Features;

    void instantiate();
    void end();
    std::vector<float *> sound(bool isInput);
    LV2_Worker_Status schedule(uint32_t size, const void *data);
    void deliverAnswers();

    void send(const AtomMemory &message);
    void askForFiles();
    void note(const LV2_Atom *message);
    void restore(const QByteArray &state);

    const Description _description;
    const double _rate;
    const std::unique_ptr<Features> _features;
    std::vector<Port> _all;       ///< by index
    std::vector<uint32_t> _ports; ///< the port numbers of the parameters that have one
    std::vector<platform::UnitParameter> _parameters;
    std::vector<QString> _files; ///< the properties of the parameters after those
    LilvInstance *_instance = nullptr;
    const LV2_Worker_Interface *_worker = nullptr;
    /// Results of the unit's background work, delivered after the block.
    std::vector<std::vector<std::byte>> _answers;
    QByteArray _state;      ///< the state that was saved or restored last
    QByteArray _firstState; ///< the initial state
    bool _stateChanged = false;
};
