#pragma once

#include "helpers/units/Description.h"
#include "helpers/units/MessagePort.h"

#include <QByteArray>
#include <QVariantMap>
#include <functional>
#include <lv2/worker/worker.h>

/// A unit that runs. Everything happens on one thread; what it wants done beside its work with sound, such as
/// loading a file, is done at once, so that it always sounds alike.
class Unit {
public:
    /// Throws a std::runtime_error with what is missing.
    Unit(const Description &description, double rate);
    ~Unit();
    Unit(const Unit &) = delete;

    using Block = float (*)[512];
    static constexpr uint32_t Frames = 512;
    /// Changes a block where it lies. It has as many channels as the unit's wider side.
    void run(Block block);

    /// How late it is with its settings. It begins anew after that.
    int64_t measuredLatency();
    /// What it said with its last block.
    int64_t latencyNow() const;

    /// One for each control port, then the files.
    const std::vector<platform::UnitParameter> &parameters() const { return _parameters; }
    double value(size_t parameter) const;
    void setValue(size_t parameter, double value);
    bool isMeter(size_t parameter) const {
        return _parameters[parameter].kind == platform::UnitParameter::Kind::Output;
    }
    /// Of all: numbers, and paths of files.
    QVariantList values() const;
    void setFile(size_t parameter, const QString &path);

    /// The settings as documents keep them: the values exactly, and beside them what else the unit wants to
    /// have kept, in the words of LV2.
    QVariantMap settings();
    /// What isn't said there becomes as it was at first.
    void setSettings(const QVariantMap &settings);
    /// What it keeps besides values may have changed since somebody asked last.
    bool takeStateChanged() { return std::exchange(_stateChanged, false); }

    // For its view:
    LilvInstance *instance() const { return _instance; }
    const Description &description() const { return _description; }
    double rate() const { return _rate; }
    std::optional<uint32_t> portOf(size_t parameter) const;
    std::optional<size_t> parameterOf(uint32_t port) const;
    std::optional<uint32_t> portNamed(const char *symbol) const;
    /// What the view sends to a port comes with the next block.
    void sendEvent(uint32_t port, const LV2_Atom *atom);
    std::function<void(uint32_t port, const LV2_Atom *atom)> onEvent;

private:
    struct Port {
        Description::Port description;
        float value = 0;
        std::vector<float> samples;
        std::optional<MessagePort> messages = {}; ///< where it is one for them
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
    std::vector<Port> _all;       ///< by their numbers
    std::vector<uint32_t> _ports; ///< of the parameters that have one
    std::vector<platform::UnitParameter> _parameters;
    std::vector<QString> _files; ///< of those behind them
    LilvInstance *_instance = nullptr;
    const LV2_Worker_Interface *_worker = nullptr;
    std::vector<std::vector<std::byte>> _answers; ///< of its work, which it gets after the block
    QByteArray _state;                            ///< as it was saved or restored last
    QByteArray _firstState;                       ///< when it was new
    bool _stateChanged = false;
};
