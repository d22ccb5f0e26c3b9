#include "framework/effects/QMEffectController.h"

#include "framework/controls/QMWiderButton.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMSoundPlayer.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Appearance.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QPointer>
#include <QPushButton>

using platform::Strip;

QMEffectController::QMEffectController(const QString &form, const QString &settingsName,
                                       const QVariantMap &defaultSettings,
                                       std::unique_ptr<platform::DictionarySettings> settings) :
    QMSettingsDialog(form, settingsName, defaultSettings, std::move(settings)),
    _concurrentPlayer(QMVelmoraController::sharedInstance().frontPlayer()) {
    addPreview();
}

QMEffectController::~QMEffectController() { setPlayer(nullptr); }

void QMEffectController::addPreview() {
    _playButton = new QPushButton;
    _playButton->setAutoDefault(false);
    connect(_playButton, &QPushButton::clicked, this, &QMEffectController::play);
    footer()->insertWidget(0, _playButton);
    _bypass = new QCheckBox(tr("&Bypass"));
    footer()->insertWidget(1, _bypass);
    connect(_bypass, &QCheckBox::clicked, this, [this](bool on) { _player->setBypass(on); });
    showPlayer();
}

void QMEffectController::setTrack(const std::shared_ptr<QMTrack> &track) {
    _track = track;
    const std::shared_ptr<QMEffectSource> source = track ? preview() : nullptr;
    setPlayer(source ? playerOf(source) : nullptr);
}

std::shared_ptr<QMPlayer> QMEffectController::playerOf(const std::shared_ptr<QMEffectSource> &preview) const {
    const QMSoundSelection range = rangeFor(*preview, *_track, _track->sound()->selection());
    preview->readFrom(QMSoundReader::readSound(_track->sound(), range));
    preview->setSelection(range);
    return std::make_shared<QMSoundPlayer>(preview);
}

double QMEffectController::rate() const { return _track ? _track->sound()->quality().rate() : 44100; }

void QMEffectController::setPlayer(const std::shared_ptr<QMPlayer> &player) {
    for (const char *notice : {QMPlayer::Started, QMPlayer::Stopped}) {
        if (_player)
            platform::Notifications::ignore(this, notice, _player);
        if (player)
            platform::Notifications::observe(this, notice, player, &QMEffectController::showPlayer);
    }
    if (_player)
        _player->stop();
    _player = player;
    showPlayer();
}

void QMEffectController::showPlayer(const platform::Notice &) {
    const bool playing = _player && _player->isPlaying();
    _playButton->setText(playing ? tr("Stop") : tr("Preview"));
    _playButton->setIcon(platform::tintedIcon(playing ? ":/icons/stop.svg" : ":/icons/play.svg"));
    if (_stripPreview) {
        _stripPreview->setText(_playButton->text());
        _stripPreview->setEnabled(_player != nullptr);
    }
    _playButton->setVisible(_player != nullptr);
    _bypass->setVisible(_player && _player->canBypass());
    _bypass->setChecked(_player && _player->bypass());
}

void QMEffectController::play() {
    if (_concurrentPlayer && _concurrentPlayer->isPlaying())
        _concurrentPlayer->stop();
    if (_player->isPlaying())
        _player->stop();
    else
        _player->start();
    showPlayer();
}

void QMEffectController::ok() {
    if (!_player || !_player->bypass())
        return apply();
    const QMErrorPresenter::Info question = {
        .message = tr("The effect is being bypassed. Do you wish to apply it anyway?"),
        .buttons = {tr("Don't apply"), tr("Apply anyway"), tr("Cancel")},
        .escape = QMErrorPresenter::First};
    QMErrorPresenter::showInfo(question, this, [self = QPointer(this)](QMErrorPresenter::Answer answer) {
        if (self && answer == QMErrorPresenter::Second)
            self->apply();
        if (self && answer == QMErrorPresenter::Third)
            self->cancel();
    });
}

void QMEffectController::apply() {
    if (_player) {
        _player->stop();
        _player->setBypass(false);
    }
    QMSettingsDialog::ok();
}

void QMEffectController::done(int answer) {
    if (_player)
        _player->stop();
    QMSettingsDialog::done(answer);
}

QStringList QMEffectController::stripItems() const {
    return QStringList("Preview") + QMSettingsDialog::stripItems();
}

Strip::Item QMEffectController::makeStripItem(const QString &identifier) {
    if (identifier != "Preview")
        return QMSettingsDialog::makeStripItem(identifier);
    if (!_player)
        return {};
    _stripPreview = Strip::dress(new QMWiderButton(_playButton->text()), QColor::fromRgbF(0, 0.55f, 0));
    connect(_stripPreview, &QPushButton::clicked, this, &QMEffectController::play);
    return {_stripPreview, 1000};
}

#include "moc_QMEffectController.cpp"
