#include "app/recording/QMSoundRecorder.h"

#include "app/recording/TakeWriter.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/base/Numbers.h"
#include "platform/events/Threads.h"

#include <QPointer>
#include <cmath>

using platform::Notifications;
using platform::Result;
using Order = TakeWriter::Order;

QMSoundRecorder::QMSoundRecorder() = default;

QMSoundRecorder::~QMSoundRecorder() { stopListening(); }

/// Changes a setting while the input is closed. Returns false during a recording. A recorder that was waiting
/// for sound goes on waiting.
bool QMSoundRecorder::change(const std::function<void()> &change) {
    if (isRecording())
        return false;
    const bool wasWaiting = std::exchange(_state, Idle) == Waiting;
    stopListening();
    change();
    if (_isRunning)
        (void)listen(); // if this fails, the source tries again by itself
    if (wasWaiting)
        startRecording(_conditions);
    Q_EMIT changed();
    return true;
}

bool QMSoundRecorder::setInputDevice(const QMDeviceDescription &device, const QVariantMap &settings) {
    if (_source && device == _device && settings == _deviceSettings)
        return true;
    return change([&] {
        Notifications::ignore(this, QMRecorderSource::TitleChanged, _source);
        _device = device;
        _deviceSettings = settings;
        _title = _firstTitle = {};
        _source = device.factory ? device.factory->sourceForDescription(device, settings) : nullptr;
        if (!_source)
            return;
        Notifications::observe(this, QMRecorderSource::TitleChanged, _source, &QMSoundRecorder::markTitle);
        setPlayThrough(_playsThrough);
    });
}

bool QMSoundRecorder::setQuality(const QMSoundQuality &quality) {
    return quality == _quality || change([&] { _quality = quality; });
}

bool QMSoundRecorder::setConfiguration(int configuration) {
    return configuration == _configuration || change([&] { _configuration = configuration; });
}

void QMSoundRecorder::setPlayThrough(bool play) {
    _playsThrough = play;
    if (_source && _source->canPlayThrough())
        (void)_source->setPlayThrough(play); // recording works even if the input can't be heard
}

Result<> QMSoundRecorder::startRunning() {
    if (_isRunning)
        return {};
    _isRunning = true;
    return listen();
}

void QMSoundRecorder::stopRunning() {
    _isRunning = false;
    stopListening();
}

Result<> QMSoundRecorder::listen() {
    if (!_source)
        return {};
    _source->setInterRate(_quality.rate());
    _source->setConfiguration(_configuration);
    const Result<> started = _source->startStreaming();

    const QPointer<QMSoundRecorder> self = this;
    const TakeWriter::Listener listener = {
        [self, source = _source](const std::shared_ptr<Take> &take) {
            platform::inMainAsync([=, lostBefore = source->lostFrames()] {
                if (self)
                    self->takeBegan(take, lostBefore);
            });
        },
        [self](const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error) {
            platform::inMainAsync([=] {
                if (self)
                    self->takeEnded(take, error);
            });
        }};
    _writer = std::make_unique<TakeWriter>(_source, int64_t(MostLead * _quality.rate()), listener);
    return started;
}

void QMSoundRecorder::stopListening() {
    if (!_writer)
        return;
    _source->stopStreaming();
    _writer.reset();
}

void QMSoundRecorder::setState(State state) {
    _state = state;
    if (!isRecording())
        _keepAwake.reset();
    else if (!_keepAwake)
        _keepAwake = std::make_unique<platform::KeepAwake>(tr("Recording in progress"));
    Q_EMIT changed();
}

/// Returns the source's frame that sounds now, or 0 if the first one hasn't arrived yet.
int64_t QMSoundRecorder::frameNow() const {
    return _source->frameAt(platform::Devices::shared().now()).value_or(0);
}

void QMSoundRecorder::startRecording(const Conditions &conditions) {
    if (!_writer || _state != Idle)
        return;
    _conditions = conditions;
    _firstTitle = _title;
    _next = std::make_shared<Take>(_quality, _configuration);
    if (conditions.startPeak <= 0)
        _take = _next;
    _isPaused = false;
    _lostBefore = _source->lostFrames();
    _writer->obey({.what = Order::Begin,
                   .frame = frameNow(),
                   .take = _next,
                   .lead = std::llround(std::min(_lead, MostLead) * _quality.rate()),
                   .startPeak = conditions.startPeak,
                   .silentPeak = conditions.silentPeak,
                   .silentFrames = std::llround(conditions.silence * _quality.rate())});
    setState(conditions.startPeak > 0 ? Waiting : Recording);
}

void QMSoundRecorder::togglePause() {
    if (_state != Recording)
        return;
    _isPaused = !_isPaused;
    _writer->obey({.what = _isPaused ? Order::Pause : Order::GoOn, .frame = frameNow()});
    Q_EMIT changed();
}

void QMSoundRecorder::stopRecording() {
    if (_state != Recording && _state != Waiting)
        return;
    _writer->obey({.what = Order::End, .frame = frameNow()});
    setState(Ending);
}

void QMSoundRecorder::takeBegan(const std::shared_ptr<Take> &take, int64_t lostBefore) {
    if (take != _next)
        return;
    _lostBefore = lostBefore;
    if (_state == Waiting) {
        _take = take;
        setState(Recording);
    }
    if (_firstTitle)
        mark(*_firstTitle, 0);
}

void QMSoundRecorder::takeEnded(const std::shared_ptr<Take> &take,
                                const std::optional<platform::Error> &error) {
    if (take != _next)
        return;
    _isPaused = false;
    if (take == _take) // otherwise, it had only waited for sound
        _lost = lostSeconds();
    setState(Idle);
    Q_EMIT ended(take, error);
}

int64_t QMSoundRecorder::currentLength() const {
    if (!_take)
        return 0;
    const int64_t length = _take->length();
    if (_state != Recording || _source->problem())
        return length;
    return std::max(length, locationAt(platform::Devices::shared().now()).value_or(0));
}

std::optional<int64_t> QMSoundRecorder::locationAt(platform::AudioTime time) const {
    const auto frame = _writer ? _source->frameAt(time) : std::nullopt;
    return frame ? _writer->locationOf(*frame) : std::nullopt;
}

double QMSoundRecorder::lostSeconds() const {
    return isRecording() ? std::ceil(10 * double(_source->lostFrames() - _lostBefore) / _quality.rate()) / 10
                         : _lost;
}

bool QMSoundRecorder::isStuck() const { return _writer && !_writer->isFed() && _source->problem(); }

QString QMSoundRecorder::trouble() const {
    if (const auto problem = _source ? _source->problem() : std::nullopt)
        return problem->text;
    const double lost = lostSeconds();
    if (lost == 0)
        return {};
    return tr("%1 s of the recording are silent: the computer was too busy, or the device was gone.")
        .arg(platform::shownNumber(lost, 1));
}

QString QMSoundRecorder::textForFailure() {
    return tr("The recording has ended, because it could not be stored any more.");
}

void QMSoundRecorder::markTitle(const platform::Notice &notice) {
    const auto title = notice.details.value<QMRecorderSource::Title>();
    if (!title.isEvent)
        _title = title;
    if (_state == Recording)
        mark(title, currentLength());
    else
        _firstTitle = _title;
}

/// Adds a marker with a title. A title that began before the take gets its marker at the beginning.
void QMSoundRecorder::mark(const QMRecorderSource::Title &title, int64_t otherwise) {
    const int64_t location = locationAt(title.begin).value_or(otherwise);
    if (!title.text.isEmpty())
        _take->addMarker({title.text, std::max<int64_t>(location, 0)});
}

#include "moc_QMSoundRecorder.cpp"
