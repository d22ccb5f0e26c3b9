#include "app/analysis/live/LiveInput.h"

#include "app/analysis/live/QMRealTimeCapture.h"
#include "framework/inputs/QMLocalStreamSource.h"
#include "framework/inputs/QMLocalStreamer.h"
#include "platform/desktop/Forms.h"
#include "platform/system/UserDefaults.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHideEvent>
#include <QToolButton>

LiveInput::LiveInput() : _input(defaultDevice(QMChannelMap::Input)) {
    platform::loadForm("LiveInput", this);
    _hold = findChild<QToolButton *>("hold");
    _list = findChild<QComboBox *>("inputs");
    _listen = findChild<QCheckBox *>("listen");
    connect(_list, &QComboBox::activated, this,
            [this](int index) { setInput(_inputs[_list->itemData(index).toUInt()]); });
    connect(_hold, &QToolButton::toggled, this, &LiveInput::showProblem);
    connect(_listen, &QCheckBox::clicked, this, [this](bool on) { _capture->setPlayThrough(on); });
    connect(&platform::Devices::shared(), &platform::Devices::changed, this, &LiveInput::fillList);
    platform::Notifications::observe(this, QMLocalStreamer::ListChanged, nullptr, &LiveInput::followList);
    platform::UserDefaults::standard().observe(this, "QMFavoriteStreams", &LiveInput::followList);
    fillList();
}

LiveInput::~LiveInput() = default;

bool LiveInput::isHeld() const { return _hold->isChecked(); }
void LiveInput::toggleHold() { _hold->toggle(); }

/// Fills the list with devices, the current document, and each document. If the chosen input is missing, it
/// stays chosen until the user chooses another one.
void LiveInput::fillList() {
    _inputs.clear();
    _list->clear();
    _list->setPlaceholderText(_input.text("source"));
    _list->setCurrentIndex(-1);
    for (const auto &group : {deviceList(QMChannelMap::Input),
                              {QMCurrentStreamSource::currentDocument()},
                              QMLocalStreamer::allStreamerDevices()}) {
        if (!_inputs.empty() && !group.empty())
            _list->insertSeparator(_list->count());
        for (const QMDeviceDescription &input : group) {
            _list->addItem(input.text("source"), qulonglong(_inputs.size()));
            _inputs.push_back(input);
        }
    }
    const auto *chosen = deviceMatching(_input.summary(), _inputs);
    _list->setCurrentIndex(chosen ? _list->findData(qulonglong(chosen - _inputs.data())) : -1);
}

void LiveInput::setInput(const QMDeviceDescription &input) {
    _input = input; // a copy, because the argument may be in the list that is filled anew
    fillList();
    if (_capture)
        setCapture(QMRealTimeCapture::forInput(_input));
}

void LiveInput::setCapture(const std::shared_ptr<QMRealTimeCapture> &capture) {
    if (capture == _capture)
        return;
    if (_capture)
        disconnect(_capture.get(), nullptr, this, nullptr);
    _capture = capture;
    _isNew = true;
    if (!capture)
        return;
    connect(capture.get(), &QMRealTimeCapture::problemChanged, this, &LiveInput::showProblem);
    showProblem();
    connect(capture.get(), &QMRealTimeCapture::advanced, this, &LiveInput::follow);
    connect(capture.get(), &QMRealTimeCapture::playThroughChanged, this, &LiveInput::showPlayThrough);
    showPlayThrough();
}

void LiveInput::showPlayThrough() {
    _listen->setEnabled(_capture->canPlayThrough());
    _listen->setChecked(_capture->playThrough());
}

void LiveInput::showProblem() {
    Q_EMIT problemChanged(_capture && !isHeld() ? _capture->problem() : QString());
}

void LiveInput::follow() {
    if (isHeld()) {
        _isNew = true;
        return;
    }
    if (std::exchange(_isNew, false))
        Q_EMIT restarted();
    Q_EMIT advanced(*_capture);
}

void LiveInput::showEvent(QShowEvent *) { setCapture(QMRealTimeCapture::forInput(_input)); }

/// Goes on capturing if the user is listening and the window is only minimized or covered, but not if it is
/// closed.
void LiveInput::hideEvent(QHideEvent *event) {
    const bool listens = event->spontaneous() && _capture && _capture->playThrough();
    if (!listens)
        setCapture(nullptr);
}

#include "moc_LiveInput.cpp"
