/*
 * Sends sound through a row of effect units in blocks of BlockFrames, whatever number of frames is
 * asked for. prepare() builds a Link for each unit, nextBlock() fills _block from the input and
 * passes it through the links in order, and retrieveData() hands out the frames from _ready to
 * _end. _late and _owed count frames to drop and to deliver, which removes the delay of the units.
 * Changes from follow() and setBypass() reach the links with the next block, through _changed.
 */
#include "framework/sources/QMEffectChain.h"

#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::StreamDescription;

static constexpr int64_t Sample = sizeof(float);
static constexpr int64_t BlockBytes = QMEffectChain::BlockFrames * Sample;

static QMEffectChain::Units copiesOf(const QMEffectChain::Units &units) {
    QMEffectChain::Units copies;
    for (const auto &unit : units)
        copies.push_back(unit->copy());
    return copies;
}

static std::vector<int> revisionsOf(const QMEffectChain::Units &units) {
    std::vector<int> revisions;
    for (const auto &unit : units)
        revisions.push_back(unit->revision());
    return revisions;
}

/// One unit of the chain, with the original sound for bypassing it.
class QMEffectChain::Link {
public:
    Link(const QMEffectUnit &unit, const StreamDescription &format, bool isLive) :
        _isLive(isLive), _settings(unit.settings()), _share(unit.bypass() ? 0 : 1), _wanted(_share) {
        const int channels = int(format.channels);
        // One instance for all channels is tried first. If the unit refuses without an error, a
        // mono track gets a stereo instance, and other formats get a mono instance for each
        // channel.
        if (!prepare(unit, format, channels) && !_error)
            prepare(unit, format, channels == 1 ? 2 : 1);
        if (channels == 1)
            _both = AudioBlock(format.withChannels(2), BlockFrames);
        _dry = AudioBlock(format, (works() ? _instances.front()->latency() : 0) + BlockFrames);
    }

    bool works() const { return !_instances.empty(); }
    /// Returns why the unit doesn't work, or has stopped working.
    const std::optional<platform::Error> &error() const { return _error; }
    int64_t latency() const { return _dry.frames() - BlockFrames; }

    void follow(const QMEffectUnit &unit, bool bypass) {
        _wanted = bypass || unit.bypass() ? 0 : 1;
        if (unit.settings() == _settings)
            return;
        _settings = unit.settings();
        for (const auto &instance : _instances)
            instance->setSettings(_settings);
    }

    void process(const AudioBuffers &buffers) {
        if (!works())
            return;
        // The block is saved before run() overwrites it. With a latency of 100 frames it goes to
        // frame 100 of _dry, so that _dry begins with the original sound exactly as late as the
        // unit's output.
        _dry.buffers().after(latencyBytes()).copyFrom(buffers, BlockBytes);
        if (!_error)
            run(buffers);
        // A failed unit isn't run again, while a late one gets the next block as usual. Both are
        // replaced by the delayed sound, so the timing stays the same, and a unit that recovers is
        // faded in from 0.
        if (_error || isLate()) {
            buffers.copyFrom(_dry.buffers(), BlockBytes);
            _share = 0;
        } else if (_share < 1 || _wanted < 1)
            blend(buffers);
        for (const platform::AudioBuffer &dry : _dry.buffers())
            std::copy(dry.data + BlockBytes, dry.data + BlockBytes + latencyBytes(), dry.data);
    }

private:
    /// Creates as many instances as the format needs. Returns false if the unit doesn't support it.
    bool prepare(const QMEffectUnit &unit, const StreamDescription &format, int channels) {
        for (int done = 0; done < int(format.channels); done += channels) {
            const auto instance = unit.copy();
            instance->setLive(_isLive);
            if (!instance->initialiseWithFormat(format.withChannels(channels))) {
                _error = instance->error();
                _instances.clear();
                return false;
            }
            _instances.push_back(instance);
        }
        _channels = channels;
        return true;
    }

    // One late instance is enough, or else processed and original channels would be mixed.
    bool isLate() const {
        return std::ranges::any_of(_instances, [](const auto &instance) { return instance->isLate(); });
    }
    int64_t latencyBytes() const { return latency() * Sample; }

    void run(const AudioBuffers &buffers) {
        // This is true only for a mono track with a stereo instance. Otherwise the second of two
        // mono instances gets channel 1.
        if (_channels > buffers.count())
            runBothSides(buffers);
        else
            for (int i = 0; i < int(_instances.size()); i++)
                _instances[size_t(i)]->process(buffers.part(i * _channels, _channels), BlockFrames);
        for (const auto &instance : _instances)
            if (!_error)
                _error = instance->error();
    }

    void runBothSides(const AudioBuffers &mono) {
        for (const int side : {0, 1})
            _both.buffers().part(side, 1).copyFrom(mono, BlockBytes);
        _instances.front()->process(_both.buffers(), BlockFrames);
        const float *left = _both.buffers().samples<float>(0), *right = _both.buffers().samples<float>(1);
        for (int64_t i = 0; i < BlockFrames; i++)
            mono.samples<float>(0)[i] = (left[i] + right[i]) / 2;
    }

    /// Switching the unit on or off is faded over one block.
    void blend(const AudioBuffers &buffers) {
        // The last frame is one step short of _wanted, where the next block begins. For a bypassed
        // unit both shares are 0, and the loop just copies the original sound.
        const float step = (_wanted - _share) / float(BlockFrames);
        for (int channel = 0; channel < buffers.count(); channel++) {
            const float *dry = _dry.buffers().samples<float>(channel);
            float *samples = buffers.samples<float>(channel);
            for (int64_t i = 0; i < BlockFrames; i++) {
                const float share = _share + step * float(i);
                samples[i] = (1 - share) * dry[i] + share * samples[i];
            }
        }
        _share = _wanted;
    }

    const bool _isLive;
    QVariantMap _settings;
    std::optional<platform::Error> _error;
    Units _instances;  ///< empty if the sound is passed on unchanged
    int _channels = 0; ///< of each instance
    AudioBlock _both;  ///< a stereo buffer for a mono track
    AudioBlock _dry;   ///< the original sound, delayed by the latency
    float _share;      ///< the share of the unit's output in the result; 0 if the unit is bypassed
    float _wanted;
};

QMEffectChain::QMEffectChain(const Units &units) :
    _originals(units), _units(copiesOf(units)), _revisions(revisionsOf(units)) {}

QMEffectChain::~QMEffectChain() = default;

QMEffectChain::Units QMEffectChain::units() const {
    const std::lock_guard lock(_mutex);
    return _units;
}

bool QMEffectChain::follow(const Units &units) {
    // Links can take over settings and bypassing only. For other units, another order or a new
    // revision, nothing is changed.
    if (units != _originals || revisionsOf(units) != _revisions)
        return false;
    const Units copies = copiesOf(units);
    const std::lock_guard lock(_mutex);
    _units = copies;
    _changed = true;
    return true;
}

void QMEffectChain::setBypass(bool bypass) {
    QMFloatTransformer::setBypass(bypass);
    _changed = true;
}

void QMEffectChain::start() {
    prepare();
    QMFloatTransformer::start();
}

void QMEffectChain::stop() {
    QMFloatTransformer::stop();
    _links.clear();
    _isNew = false;
}

void QMEffectChain::jumpTo(int64_t position) {
    // Once a block has been processed, the units hold sound from the old position, so they are
    // created anew.
    if (!_isNew)
        prepare();
    QMFloatTransformer::jumpTo(position);
}

void QMEffectChain::prepare() {
    _links.clear();
    _missing.clear();
    _error.reset();
    _late = _lead;
    for (const auto &unit : units()) {
        const Link &link = _links.emplace_back(*unit, format(), _isLive);
        _late += link.latency();
        if (link.works() || unit->bypass())
            continue;
        _missing += unit->name();
        if (_needsAll || (_isLive && link.error()))
            note(link.error().value_or(platform::errorWithText(
                QCoreApplication::translate("QMEffectChain", "The effect unit %1 could not be loaded.")
                    .arg(unit->name()))));
    }
    _block = AudioBlock(format(), BlockFrames);
    _collected = _ready = _end = 0;
    // The first _lead frames are dropped through _late, so they aren't owed: with a lead of 50, a
    // source of 700 frames gives 650.
    _owed = -_lead;
    _isNew = true;
}

void QMEffectChain::note(const platform::Error &fault) {
    // Live sound continues without the unit. Otherwise the first error is kept, and makes
    // nextBlock() end the sound.
    if (_isLive)
        QMErrorPresenter::presentError(fault);
    else if (!_error)
        _error = fault;
}

bool QMEffectChain::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = std::exchange(frames, 0);
    while (frames < asked && (_ready < _end || nextBlock())) {
        const int64_t count = std::min(asked - frames, _end - _ready);
        buffers.after(frames * Sample).copyFrom(_block.buffers().after(_ready * Sample), count * Sample);
        _ready += count;
        frames += count;
    }
    return frames > 0;
}

/// Processes one block. After the end of the source, it is filled with silence until everything has been
/// delivered. Returns false if there are no more frames, or none at the moment.
bool QMEffectChain::nextBlock() {
    do {
        if (_error)
            return false;
        const int64_t missing = BlockFrames - _collected;
        const int64_t count = input().retrieveAll(_block.buffers().after(_collected * Sample), missing);
        _collected += count;
        _owed += count;
        // If the input has no frames at the moment, the incomplete block is kept and the next call
        // continues at _collected. After the real end, blocks are processed as long as frames are
        // owed.
        if (count < missing && (input().moreToCome() || _owed <= 0))
            return false;
        _block.buffers().silence(_collected * Sample, (BlockFrames - _collected) * Sample);
        _collected = 0;
        int64_t frames = BlockFrames;
        transformData(_block.buffers(), frames);
        // For example, take blocks of 500 frames, a latency of 100, no lead and a source of 700.
        // The first block delivers 400 frames and leaves 100 owed. The second has 200 frames and
        // 300 of silence, which makes 300 owed, and delivers these: 700 in all.
        _ready = std::min(_late, BlockFrames);
        _late -= _ready;
        _end = _ready + std::clamp<int64_t>(_owed, 0, BlockFrames - _ready);
        _owed -= _end - _ready;
    } while (_ready == _end);
    return true;
}

void QMEffectChain::transformData(const AudioBuffers &buffers, int64_t &) {
    // The flag is cleared before the units are read, so a change in between sets it again and
    // isn't lost. Indices match because prepare() makes a link for every unit, even one that
    // doesn't work.
    if (_changed.exchange(false)) {
        const Units units = this->units();
        for (size_t i = 0; i < _links.size(); i++)
            _links[i].follow(*units[i], bypass());
    }
    _isNew = false;
    for (Link &link : _links) {
        // An error stays in its link, so it is reported only in the block where it appears.
        const bool worked = !link.error();
        link.process(buffers);
        if (worked && link.error())
            note(*link.error());
    }
}
