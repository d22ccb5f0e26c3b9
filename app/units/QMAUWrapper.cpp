#include "app/units/QMAUWrapper.h"

#include "framework/sources/QMEffectChain.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/audio/units/UnitProcess.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>
#include <bit>

using platform::UnitProcess;
static_assert(QMEffectChain::BlockFrames == platform::UnitBlocks::Frames);

/// Long enough to read files on a busy machine.
static constexpr int OpeningTime = 10'000; // milliseconds
/// The greatest accepted amplification. A unit that exceeds it is considered defective.
static constexpr float MostGain = 1000;

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(QMAUWrapper)
};
} // namespace

/// Sends sound to the process of an open unit. The sound comes from the first running copy of the unit, until
/// that ends.
class QMAUWrapper::Listener {
public:
    void setProcess(const std::shared_ptr<UnitProcess> &process) {
        const std::lock_guard lock(_mutex);
        _process = process;
    }
    void hear(const QMAUWrapper *copy, const platform::AudioBuffers &buffers) {
        const std::lock_guard lock(_mutex);
        if (!_heard)
            _heard = copy;
        if (_process && _heard == copy)
            _process->hear(buffers);
    }
    void forget(const QMAUWrapper *copy) {
        const std::lock_guard lock(_mutex);
        if (_heard == copy)
            _heard = nullptr;
    }

private:
    std::mutex _mutex;
    std::shared_ptr<UnitProcess> _process;
    const QMAUWrapper *_heard = nullptr;
};

/// Returns a unit for stored settings, but only if they have its URI. Other units with the same name may be
/// different ones.
static std::shared_ptr<QMEffectUnit> unitFor(const QString &name, const QString &manufacturer,
                                             const QVariantMap &settings) {
    QMAudioUnitsHolder holder;
    holder.uri = settings["params"].toMap()["uri"].toString();
    holder.name = name;
    holder.maker = manufacturer;
    return holder.uri.isEmpty() ? nullptr : std::make_shared<QMAUWrapper>(holder);
}

void QMAUWrapper::addMaker() { QMEffectUnitManager::sharedInstance().addMaker(unitFor); }

QMAUWrapper::QMAUWrapper(const QMAudioUnitsHolder &holder) :
    QMAUWrapper(holder, std::make_shared<Listener>()) {}

QMAUWrapper::QMAUWrapper(const QMAudioUnitsHolder &holder, const std::shared_ptr<Listener> &listener) :
    _holder(holder), _listener(listener), _settings({{"params", QVariantMap{{"uri", holder.uri}}}}) {}

QMAUWrapper::~QMAUWrapper() { _listener->forget(this); }

std::shared_ptr<QMEffectUnit> QMAUWrapper::another() const {
    return std::shared_ptr<QMAUWrapper>(new QMAUWrapper(_holder, _listener));
}

void QMAUWrapper::setListener(const std::shared_ptr<UnitProcess> &process) { _listener->setProcess(process); }

/// Returns at once, because views call this while they draw.
bool QMAUWrapper::isInstalled() const {
    return !platform::InstalledUnits::areKnown() || QMAudioUnitsHolder::holderForUri(_holder.uri);
}

QVariantMap QMAUWrapper::settings() const {
    const std::lock_guard lock(_mutex);
    return _settings;
}

void QMAUWrapper::setSettings(const QVariantMap &settings) {
    if (settings["params"].toMap()["uri"] != _holder.uri)
        return;
    {
        const std::lock_guard lock(_mutex);
        _settings = settings;
    }
    if (_process)
        _process->send({{"settings", settings["params"]}});
}

bool QMAUWrapper::initialiseWithFormat(const platform::StreamDescription &format) {
    _error.reset();
    // Asks the installed unit for its channels, because documents don't store their number.
    const auto installed = QMAudioUnitsHolder::holderForUri(_holder.uri);
    if (!installed || std::max(installed->inputs, installed->outputs) != int(format.channels))
        return false;
    const auto process = UnitProcess::start(_holder.uri);
    if (!process) {
        _error = process.error();
        return false;
    }
    (*process)->send({{"rate", format.rate}, {"settings", settings()["params"]}});
    const auto answer = (*process)->receive(OpeningTime);
    if (!answer || !answer->contains("latency")) {
        fail(Texts::tr("The effect unit %1 could not be loaded."));
        return false;
    }
    _process = *process;
    _process->setLive(_isLive);
    _latency = answer->value("latency").toLongLong() + UnitProcess::Latency;
    return true;
}

/// Returns the highest peak, or NaN if any sample is NaN. Without their signs, floats have the same order as
/// their bits, and these can be compared several at a time.
static float peakOf(const platform::AudioBuffers &buffers, int64_t frames) {
    int32_t peak = 0;
    for (int channel = 0; channel < buffers.count(); channel++) {
        const auto *samples = buffers.samples<const float>(channel);
        for (int64_t i = 0; i < frames; i++)
            peak = std::max(peak, std::bit_cast<int32_t>(samples[i]) & 0x7fffffff);
    }
    return std::bit_cast<float>(peak);
}

void QMAUWrapper::process(const platform::AudioBuffers &buffers, int64_t frames) {
    if (!_process)
        return;
    _listener->hear(this, buffers);
    _loudest = std::max(_loudest, peakOf(buffers, frames));
    const UnitProcess::Answer answer = _process->process(buffers);
    _isLate = answer == UnitProcess::Answer::Later;
    if (answer == UnitProcess::Answer::HasEnded)
        fail(Texts::tr("The effect unit %1 has crashed."));
    else if (answer == UnitProcess::Answer::Hangs)
        fail(Texts::tr("The effect unit %1 doesn't respond any more."));
    else if (!(peakOf(buffers, frames) <= MostGain * _loudest))
        fail(Texts::tr("The effect unit %1 gives no usable sound."));
}

void QMAUWrapper::fail(const QString &reason) {
    _error = platform::errorWithText(reason.arg(name()));
    _process.reset();
}
